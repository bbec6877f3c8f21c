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

/** The reply of each channel. Every feature has its own interface. */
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

/** The type of the payload that the rule of a channel accepts. */
export type Payload<C extends Channel> = Passing<(typeof PAYLOADS)[C]>;

export type Reply<C extends Channel> = Replies[C];

/** The functions with which a feature answers calls, one for each of its channels. */
export type Handlers<C extends Channel> = {
  readonly [K in C]: (payload: Payload<K>) => Reply<K> | Promise<Reply<K>>;
};

/** The form in which every reply is sent to the page. */
export type IpcReply<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };

/** The data that the main process sends with each event. */
export interface EventPayloads {
  'privacy:conceal-changed': { concealed: boolean };
  'backup:state-changed': { lastBackupAt: string; filename: string } | { trouble: boolean };
  /**
   * Sent when the projector window is closed by hand or because its page ended, but not by the button of the live screen.
   */
  'projector:closed': null;
  'print:paper-begun': PaperBegun;
  'print:data': PrintData;
}

/** Sent each time a long print run begins another paper, which is number `place` of `of`. */
export interface PaperBegun {
  templateId: string;
  /** The name of the child that the paper is about, if it is about one. */
  child?: string;
  place: number;
  of: number;
}

export interface PrintedCopy {
  /** The content, as far as the export matrix allows it for this document. The keys are field groups of that matrix. */
  payload: Record<string, unknown>;
  params: Record<string, unknown>;
}

export interface PrintData extends PrintedCopy {
  templateId: string;
  route: string;
  title: string;
  /** Present only if there are several copies. The first copy is also in `payload` and `params`. */
  copies?: PrintedCopy[];
}

/** What the main window and the print window can call. In their code, this is the global object `pellwick`. */
export interface PageBridge {
  invoke(channel: RendererChannel, payload?: unknown): Promise<IpcReply>;
  on(event: IpcEvent, listener: (payload: unknown) => void): () => void;
  readonly events: typeof IPC_EVENTS;
}

/** What the projector page can call, as the global object `tarnletProjector`. The page can only listen. */
export interface ProjectorBridge {
  on(event: string, listener: (frame: unknown) => void): () => void;
  readonly events: typeof PRESENTATION_EVENTS;
}
