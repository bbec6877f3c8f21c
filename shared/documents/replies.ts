import type { FreshnessReport } from '../print/freshness';

export interface DocumentsReplies {
  'documents:binder-freshness': { freshness: FreshnessReport };
}

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type DocumentsToCome =
  | 'documents:comment'
  | 'documents:save-comment'
  | 'documents:comments'
  | 'documents:finalise-comment'
  | 'documents:batch-roster'
  | 'documents:batch';
