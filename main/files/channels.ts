import type { FilesReplies } from '#shared/files/replies';
import type { Handlers } from '#shared/ipc/contract';

export const filesChannels = {} satisfies Handlers<keyof FilesReplies>;
