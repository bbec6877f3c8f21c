import type { AdminReplies } from '../admin/replies';
import type { AttendanceReplies } from '../attendance/replies';
import type { BackupReplies } from '../backup/replies';
import type { BehaviorReplies } from '../behavior/replies';
import type { ConferencesReplies } from '../conferences/replies';
import type { DocumentsReplies } from '../documents/replies';
import type { ExamImportReplies } from '../exam-import/replies';
import type { FamilyReplies } from '../family/replies';
import type { FilesReplies } from '../files/replies';
import type { FormsReplies } from '../forms/replies';
import type { GradebookReplies } from '../gradebook/replies';
import type { GroupsReplies } from '../groups/replies';
import type { InsightsReplies } from '../insights/replies';
import type { PRESENTATION_EVENTS } from '../live/kinds';
import type { LiveReplies } from '../live/replies';
import type { LostTimeReplies } from '../losttime/replies';
import type { PrintReplies } from '../print/replies';
import type { PulloutReplies } from '../pullout/replies';
import type { RosterReplies } from '../roster/replies';
import type { ScheduleReplies } from '../schedule/replies';
import type { SeatingReplies } from '../seating/replies';
import type { ShellReplies } from '../shell/replies';
import type { SubfolderReplies } from '../subfolder/replies';
import type { SupportReplies } from '../support/replies';
import type { YearReplies } from '../year/replies';
import type { RendererChannel } from './allowlist';
import type { Channel, IPC_EVENTS, IpcEvent } from './channels';
import type { PAYLOADS } from './payloads';
import type { Passing } from './rules';

/** What the handler of each channel answers, one interface per feature. */
export interface Replies
  extends ShellReplies,
    BackupReplies,
    YearReplies,
    RosterReplies,
    GradebookReplies,
    PrintReplies,
    DocumentsReplies,
    LiveReplies,
    LostTimeReplies,
    GroupsReplies,
    SupportReplies,
    PulloutReplies,
    AttendanceReplies,
    BehaviorReplies,
    ScheduleReplies,
    SeatingReplies,
    FamilyReplies,
    FilesReplies,
    ExamImportReplies,
    SubfolderReplies,
    InsightsReplies,
    ConferencesReplies,
    FormsReplies,
    AdminReplies {}

/** What a page may send on a channel: what its rule lets pass. */
export type Payload<C extends Channel> = Passing<(typeof PAYLOADS)[C]>;

export type Reply<C extends Channel> = Replies[C];

/** What a feature hands to the door: one function for each of its channels. */
export type Handlers<C extends Channel> = {
  readonly [K in C]: (payload: Payload<K>) => Reply<K> | Promise<Reply<K>>;
};

/** What crosses the bridge as the answer to every call. */
export type IpcReply<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };

/** What main pushes with each event. */
export interface EventPayloads {
  'privacy:conceal-changed': { concealed: boolean };
  'backup:state-changed': { lastBackupAt: string; filename: string } | { trouble: boolean };
  /** By hand, or with its page: not by the button of the live screen. */
  'projector:closed': null;
  'print:paper-begun': PaperBegun;
  'print:data': PrintData;
}

/** One of many papers that are made one after the other. */
export interface PaperBegun {
  templateId: string;
  /** Whom it is about; absent when it is about nobody. */
  child?: string;
  place: number;
  of: number;
}

export interface PrintedCopy {
  /** By export field group, as the export matrix let it pass. */
  payload: Record<string, unknown>;
  params: Record<string, unknown>;
}

export interface PrintData extends PrintedCopy {
  templateId: string;
  route: string;
  title: string;
  /** Only for a document of several copies. The first one stands at the top as well. */
  copies?: PrintedCopy[];
}

/** What the main window and the print window find as `pellwick`. */
export interface PageBridge {
  invoke(channel: RendererChannel, payload?: unknown): Promise<IpcReply>;
  on(event: IpcEvent, listener: (payload: unknown) => void): () => void;
  readonly events: typeof IPC_EVENTS;
}

/** What the projector page finds as `tarnletProjector`. It can only listen. */
export interface ProjectorBridge {
  on(event: string, listener: (frame: unknown) => void): () => void;
  readonly events: typeof PRESENTATION_EVENTS;
}
