/** What each channel of this feature answers. */
export type FilesReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type FilesToCome =
  | 'files:choose'
  | 'files:attach'
  | 'files:for-student'
  | 'files:search'
  | 'files:tags'
  | 'files:set-tags'
  | 'files:add-student'
  | 'files:remove-student'
  | 'files:void'
  | 'files:destroy'
  | 'files:removed'
  | 'files:open'
  | 'files:preview';
