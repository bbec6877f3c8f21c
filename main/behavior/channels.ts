import type { BehaviorReplies } from '#shared/behavior/replies';
import type { Handlers } from '#shared/ipc/contract';

export const behaviorChannels = {} satisfies Handlers<keyof BehaviorReplies>;
