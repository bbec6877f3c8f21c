/** What each channel of this feature answers. */
export type ScheduleReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type ScheduleToCome =
  | 'schedule:cycle'
  | 'schedule:create-cycle'
  | 'schedule:rename-cycle-day'
  | 'schedule:reorder-cycle'
  | 'schedule:remove-cycle-day'
  | 'schedule:preview-remove-cycle-day'
  | 'schedule:templates'
  | 'schedule:create-template'
  | 'schedule:rename-template'
  | 'schedule:set-template-active'
  | 'schedule:preview-retire-template'
  | 'schedule:add-block'
  | 'schedule:update-block'
  | 'schedule:remove-block'
  | 'schedule:blocks'
  | 'schedule:set-cycle-day-template'
  | 'schedule:add-special'
  | 'schedule:remove-special'
  | 'schedule:set-exception'
  | 'schedule:clear-exception'
  | 'schedule:add-event'
  | 'calendar:days'
  | 'calendar:preview'
  | 'calendar:mark'
  | 'calendar:clear'
  | 'schedule:void-event'
  | 'schedule:events'
  | 'schedule:day'
  | 'schedule:range';
