/** What each document of this feature is made of. */
export type FamilyDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type FamilyPapersToCome = 'emergency-sheet' | 'emergency-roster';
