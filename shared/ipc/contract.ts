import type { BackupReplies } from '../backup/replies';
import type { GradebookReplies } from '../gradebook/replies';
import type { PrintReplies } from '../print/replies';
import type { RosterReplies } from '../roster/replies';
import type { ShellReplies } from '../shell/replies';
import type { YearReplies } from '../year/replies';
import type { Channel } from './channels';

/** What the handler of each channel answers, one interface per feature. */
export interface Replies
  extends ShellReplies,
    BackupReplies,
    YearReplies,
    RosterReplies,
    GradebookReplies,
    PrintReplies {}

/** The channels whose feature is built. */
export type BuiltChannel = Channel & keyof Replies;

// biome-ignore lint/suspicious/noExplicitAny: becomes the type that the channel's validator lets through
export type Payload<_C extends Channel> = any;

export type Reply<C extends Channel> = C extends keyof Replies ? Replies[C] : unknown;

/** What a feature hands to the door: one function for each of its channels. */
export type Handlers<C extends Channel> = {
  readonly [K in C]: (payload: Payload<K>) => Reply<K> | Promise<Reply<K>>;
};

/** What crosses the bridge as the answer to every call. */
export type IpcReply<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };
