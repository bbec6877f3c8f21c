/** What each channel of this feature answers. */
export type BehaviorReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type BehaviorToCome =
  | 'behavior:categories'
  | 'behavior:create-category'
  | 'behavior:peer-roster'
  | 'behavior:scan'
  | 'behavior:create'
  | 'behavior:get'
  | 'behavior:timeline'
  | 'behavior:patterns'
  | 'behavior:edit-text'
  | 'behavior:edit-involvement'
  | 'behavior:edit-fields'
  | 'behavior:text-history'
  | 'behavior:involvement-history'
  | 'behavior:revisions'
  | 'behavior:set-flags'
  | 'behavior:void';
