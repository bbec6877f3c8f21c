import type { InsightsReplies } from '#shared/insights/replies';
import type { Handlers } from '#shared/ipc/contract';

export const insightsChannels = {} satisfies Handlers<keyof InsightsReplies>;
