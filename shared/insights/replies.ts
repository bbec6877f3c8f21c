/** What each channel of this feature answers. */
export type InsightsReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type InsightsToCome =
  | 'insights:digest'
  | 'insights:weekly'
  | 'insights:for-student'
  | 'insights:dismiss'
  | 'insights:snooze'
  | 'insights:restore';
