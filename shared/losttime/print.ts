/** What each document of this feature is made of. */
export type LostTimeDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type LostTimePapersToCome = 'lost-time-summary';
