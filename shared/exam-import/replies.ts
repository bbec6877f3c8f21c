/** What each channel of this feature answers. */
export type ExamImportReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type ExamImportToCome =
  | 'exam-import:open'
  | 'exam-import:preview'
  | 'exam-import:apply'
  | 'exam-import:close'
  | 'exam-remembered:list'
  | 'exam-remembered:retire';
