import type { ConferencesReplies } from '#shared/conferences/replies';
import type { Handlers } from '#shared/ipc/contract';

export const conferencesChannels = {} satisfies Handlers<keyof ConferencesReplies>;
