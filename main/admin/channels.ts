import type { AdminReplies } from '#shared/admin/replies';
import type { Handlers } from '#shared/ipc/contract';

export const adminChannels = {} satisfies Handlers<keyof AdminReplies>;
