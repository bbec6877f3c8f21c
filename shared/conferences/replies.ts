/** What each channel of this feature answers. */
export type ConferencesReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type ConferencesToCome =
  | 'conference:rounds'
  | 'conference:create-round'
  | 'conference:add-window'
  | 'conference:remove-window'
  | 'conference:add-break'
  | 'conference:remove-break'
  | 'conference:grid'
  | 'conference:appointments'
  | 'conference:unscheduled'
  | 'conference:create-appointment'
  | 'conference:schedule'
  | 'conference:update-appointment'
  | 'conference:set-recipients'
  | 'conference:interpreter-suggestion'
  | 'conference:close'
  | 'conference:void-appointment'
  | 'conference:prep'
  | 'conference:save-prep'
  | 'conference:batch-prep';
