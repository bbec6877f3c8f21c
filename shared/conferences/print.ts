/** What each document of this feature is made of. */
export type ConferencesDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type ConferencesPapersToCome =
  | 'conference-prep'
  | 'conference-prep-support-addendum'
  | 'conference-slip'
  | 'conference-signup'
  | 'conference-day-schedule';
