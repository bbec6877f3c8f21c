export const COMMENT_KINDS = ['report-card', 'progress-report'] as const;
export type CommentKind = (typeof COMMENT_KINDS)[number];
