import type { FreshnessReport } from '../print/freshness';
import type { BatchResult, BatchStudent } from './batch';
import type { CommentKind } from './kinds';

/** What the teacher wrote about one child, for one grading period, on one document. */
export interface ReportComment {
  id: string;
  studentId: string;
  gradingPeriodId: string;
  kind: CommentKind;
  /** Exactly as typed. Empty if the teacher cleared it. */
  body: string;
  status: 'draft' | 'final';
  updatedAt: string;
}

export interface DocumentsReplies {
  'documents:binder-freshness': { freshness: FreshnessReport };
  'documents:comment': { comment: ReportComment | null };
  'documents:save-comment': { comment: ReportComment };
  'documents:comments': { comments: ReportComment[] };
  'documents:finalise-comment': { comment: ReportComment };
  'documents:batch-roster': { students: BatchStudent[] };
  'documents:batch': BatchResult;
}
