import type { FamilyReplies } from '#shared/family/replies';
import type { Handlers } from '#shared/ipc/contract';

export const familyChannels = {} satisfies Handlers<keyof FamilyReplies>;
