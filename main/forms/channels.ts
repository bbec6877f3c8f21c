import type { FormsReplies } from '#shared/forms/replies';
import type { Handlers } from '#shared/ipc/contract';

export const formsChannels = {} satisfies Handlers<keyof FormsReplies>;
