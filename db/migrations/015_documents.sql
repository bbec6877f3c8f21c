-- What the teacher writes on report cards and progress reports, one comment per child, period and document.

CREATE TABLE report_comment (
  id                TEXT PRIMARY KEY,
  student_id        TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  grading_period_id TEXT NOT NULL REFERENCES grading_period (id) ON DELETE CASCADE,
  year_id           TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind              TEXT NOT NULL CHECK (kind IN ('report-card', 'progress-report')),
  body              TEXT NOT NULL,
  status            TEXT NOT NULL DEFAULT 'draft' CHECK (status IN ('draft', 'final')),
  created_at        TEXT NOT NULL,
  updated_at        TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_report_comment_unique ON report_comment (student_id, grading_period_id, kind);
CREATE INDEX idx_report_comment_period ON report_comment (grading_period_id, kind);
