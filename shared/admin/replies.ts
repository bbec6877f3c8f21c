/** What each channel of this feature answers. */
export type AdminReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type AdminToCome =
  | 'todo:list'
  | 'todo:create'
  | 'todo:update'
  | 'todo:complete'
  | 'todo:reopen'
  | 'todo:void'
  | 'todo:sweep'
  | 'todo:from-insight'
  | 'todo:for-insights'
  | 'todo:overdue-count'
  | 'pd:categories'
  | 'pd:create-category'
  | 'pd:entries'
  | 'pd:add-entry'
  | 'pd:void-entry'
  | 'pd:attach-certificate'
  | 'pd:windows'
  | 'pd:create-window'
  | 'pd:remove-window'
  | 'pd:summary'
  | 'money:collections'
  | 'money:create-collection'
  | 'money:charge-students'
  | 'money:standings'
  | 'money:add-entry'
  | 'money:void-entry'
  | 'money:pending-deposit'
  | 'money:mark-deposited'
  | 'money:deposits';
