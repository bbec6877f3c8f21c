/** What each document of this feature is made of. */
export type SubfolderDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type SubfolderPapersToCome =
  | 'sub-packet-cover'
  | 'sub-packet-schedule'
  | 'sub-packet-classlist'
  | 'sub-packet-safety'
  | 'sub-packet-procedures'
  | 'sub-packet-plan'
  | 'sub-packet-jobs'
  | 'sub-packet-attendance-grid'
  | 'sub-return-sheet'
  | 'emergency-kit';
