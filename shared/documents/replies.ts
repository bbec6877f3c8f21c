import type { FreshnessReport } from '../print/freshness';

export interface DocumentsReplies {
  'documents:binder-freshness': { freshness: FreshnessReport };
}
