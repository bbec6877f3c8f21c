/** What each document of this feature is made of. */
export type AdminDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type AdminPapersToCome = 'money-collection' | 'deposit-record' | 'pd-log';
