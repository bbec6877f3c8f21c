/** What each document of this feature is made of. */
export type FormsDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type FormsPapersToCome = 'form-reminder' | 'form-outstanding';
