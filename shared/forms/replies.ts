/** What each channel of this feature answers. */
export type FormsReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type FormsToCome =
  | 'forms:list'
  | 'forms:create'
  | 'forms:update'
  | 'forms:void'
  | 'forms:roster'
  | 'forms:set-status'
  | 'forms:mark-all-returned'
  | 'forms:outstanding'
  | 'forms:owed-by'
  | 'forms:overdue-count'
  | 'forms:batch-reminders';
