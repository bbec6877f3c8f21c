/** What each channel of this feature answers. */
export type SeatingReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type SeatingToCome =
  | 'seating:layouts'
  | 'seating:layout'
  | 'seating:create-layout'
  | 'seating:rename-layout'
  | 'seating:set-layout-active'
  | 'seating:preview-retire-layout'
  | 'seating:duplicate-layout'
  | 'seating:add-item'
  | 'seating:move-item'
  | 'seating:remove-item'
  | 'seating:needs'
  | 'seating:set-need'
  | 'seating:remove-need'
  | 'seating:create-chart'
  | 'seating:chart'
  | 'seating:chart-on'
  | 'seating:apply-chart'
  | 'seating:charts'
  | 'seating:seat-history'
  | 'seating:auto'
  | 'seating:assign'
  | 'seating:unassign'
  | 'seating:pin'
  | 'seating:override'
  | 'seating:overrides'
  | 'seating:clear-override';
