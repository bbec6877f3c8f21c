import type { Handlers } from '#shared/ipc/contract';
import type { SubfolderReplies } from '#shared/subfolder/replies';

export const subfolderChannels = {} satisfies Handlers<keyof SubfolderReplies>;
