import type { AdminReplies, AdminToCome } from '../admin/replies';
import type { AttendanceReplies, AttendanceToCome } from '../attendance/replies';
import type { BackupReplies } from '../backup/replies';
import type { BehaviorReplies, BehaviorToCome } from '../behavior/replies';
import type { ConferencesReplies, ConferencesToCome } from '../conferences/replies';
import type { DocumentsReplies, DocumentsToCome } from '../documents/replies';
import type { ExamImportReplies, ExamImportToCome } from '../exam-import/replies';
import type { FamilyReplies, FamilyToCome } from '../family/replies';
import type { FilesReplies, FilesToCome } from '../files/replies';
import type { FormsReplies, FormsToCome } from '../forms/replies';
import type { GradebookReplies } from '../gradebook/replies';
import type { GroupsReplies, GroupsToCome } from '../groups/replies';
import type { InsightsReplies, InsightsToCome } from '../insights/replies';
import type { PRESENTATION_EVENTS } from '../live/kinds';
import type { LiveReplies, LiveToCome } from '../live/replies';
import type { LostTimeReplies, LostTimeToCome } from '../losttime/replies';
import type { PrintReplies } from '../print/replies';
import type { PulloutReplies } from '../pullout/replies';
import type { RosterReplies } from '../roster/replies';
import type { ScheduleReplies, ScheduleToCome } from '../schedule/replies';
import type { SeatingReplies, SeatingToCome } from '../seating/replies';
import type { ShellReplies } from '../shell/replies';
import type { SubfolderReplies, SubfolderToCome } from '../subfolder/replies';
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

/** The channels that nothing answers yet, each listed by its own feature. */
export type ChannelToCome =
  | AttendanceToCome
  | BehaviorToCome
  | LostTimeToCome
  | ScheduleToCome
  | GroupsToCome
  | SeatingToCome
  | LiveToCome
  | FamilyToCome
  | FilesToCome
  | DocumentsToCome
  | ExamImportToCome
  | SubfolderToCome
  | InsightsToCome
  | ConferencesToCome
  | FormsToCome
  | AdminToCome;

/** What a page may send on a channel: what its rule lets pass. */
export type Payload<C extends Channel> = Passing<(typeof PAYLOADS)[C]>;

export type Reply<C extends Channel> = C extends keyof Replies ? Replies[C] : unknown;

/** What a feature hands to the door: one function for each of its channels. */
export type Handlers<C extends Channel> = {
  readonly [K in C]: (payload: Payload<K>) => Reply<K> | Promise<Reply<K>>;
};

/** What crosses the bridge as the answer to every call. */
export type IpcReply<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };

/** What main pushes with each event. */
export interface EventPayloads {
  'privacy:conceal-changed': { concealed: boolean };
  'backup:state-changed': { lastBackupAt: string; filename: string };
  'print:data': PrintData;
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
