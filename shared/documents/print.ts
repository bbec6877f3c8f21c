/** What each document of this feature is made of. */
export type DocumentsDocuments = Record<never, never>;

/** Documents still to come. One that is built moves from here into the type above. */
export type DocumentsPapersToCome =
  | 'report-card'
  | 'progress-report'
  | 'student-one-pager'
  | 'certificate'
  | 'roster-merge-nametag'
  | 'roster-merge-deskplate'
  | 'roster-merge-label'
  | 'roster-merge-checklist'
  | 'roster-merge-birthday';
