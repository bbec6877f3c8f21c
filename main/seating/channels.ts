import type { Handlers } from '#shared/ipc/contract';
import type { SeatingReplies } from '#shared/seating/replies';

export const seatingChannels = {} satisfies Handlers<keyof SeatingReplies>;
