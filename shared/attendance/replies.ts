/** What each channel of this feature answers. */
export type AttendanceReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type AttendanceToCome =
  | 'attendance:day'
  | 'attendance:mark-many'
  | 'attendance:take'
  | 'attendance:add-interval'
  | 'attendance:close-interval'
  | 'attendance:remove-interval'
  | 'attendance:revisions'
  | 'attendance:summary'
  | 'attendance:heat-strip'
  | 'attendance:rally'
  | 'attendance:csv'
  | 'attendance:set-mapping';
