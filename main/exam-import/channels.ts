import type { ExamImportReplies } from '#shared/exam-import/replies';
import type { Handlers } from '#shared/ipc/contract';

export const examImportChannels = {} satisfies Handlers<keyof ExamImportReplies>;
