import type { Handlers } from '#shared/ipc/contract';
import type { ScheduleReplies } from '#shared/schedule/replies';

export const scheduleChannels = {} satisfies Handlers<keyof ScheduleReplies>;
