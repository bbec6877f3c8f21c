import type { AttendanceReplies } from '#shared/attendance/replies';
import type { Handlers } from '#shared/ipc/contract';

export const attendanceChannels = {} satisfies Handlers<keyof AttendanceReplies>;
