/** What each channel of this feature answers. */
export type SubfolderReplies = Record<never, never>;

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type SubfolderToCome =
  | 'sub:procedures'
  | 'sub:save-procedure'
  | 'sub:remove-procedure'
  | 'sub:plan'
  | 'sub:save-plan'
  | 'sub:packet-preferences'
  | 'sub:set-packet-preference'
  | 'sub:build-packet'
  | 'sub:kit-freshness'
  | 'sub:packet-freshness'
  | 'sub:print-kit';
