-- How a subject is graded, its assignments and their scores. Averages are computed, never stored.
-- Points and percents are whole hundredths: 12.5 points is 1250, 90% is 9000.

CREATE TABLE display_scale (
  id         TEXT PRIMARY KEY,
  subject_id TEXT NOT NULL REFERENCES subject (id) ON DELETE CASCADE,
  kind       TEXT NOT NULL CHECK (kind IN ('percent-letter', 'mark')),
  name       TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_display_scale_subject ON display_scale (subject_id);

-- The highest band comes first. points is what a typed mark stores, on a mark scale only.
CREATE TABLE scale_band (
  id          TEXT PRIMARY KEY,
  scale_id    TEXT NOT NULL REFERENCES display_scale (id) ON DELETE CASCADE,
  label       TEXT NOT NULL CHECK (length(trim(label)) > 0),
  min_percent INTEGER NOT NULL CHECK (min_percent >= 0),
  points      INTEGER CHECK (points >= 0),
  sort        INTEGER NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_scale_band_label ON scale_band (scale_id, label);
CREATE INDEX idx_scale_band_scale ON scale_band (scale_id, sort);

CREATE TABLE subject_grade_config (
  subject_id             TEXT PRIMARY KEY REFERENCES subject (id) ON DELETE CASCADE,
  mode                   TEXT NOT NULL DEFAULT 'weighted-categories' CHECK (mode IN ('weighted-categories', 'total-points')),
  missing_counts_as_zero INTEGER NOT NULL DEFAULT 1 CHECK (missing_counts_as_zero IN (0, 1)),
  created_at             TEXT NOT NULL,
  updated_at             TEXT NOT NULL
) STRICT;

CREATE TABLE grade_category (
  id          TEXT PRIMARY KEY,
  subject_id  TEXT NOT NULL REFERENCES subject (id) ON DELETE CASCADE,
  name        TEXT NOT NULL,
  weight      INTEGER NOT NULL CHECK (weight > 0),
  drop_lowest INTEGER NOT NULL DEFAULT 0 CHECK (drop_lowest >= 0),
  sort        INTEGER NOT NULL DEFAULT 0,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_grade_category_name ON grade_category (subject_id, name);
CREATE INDEX idx_grade_category_subject ON grade_category (subject_id, sort);

CREATE TABLE assignment (
  id                TEXT PRIMARY KEY,
  subject_id        TEXT NOT NULL REFERENCES subject (id) ON DELETE CASCADE,
  category_id       TEXT REFERENCES grade_category (id) ON DELETE SET NULL,
  grading_period_id TEXT NOT NULL REFERENCES grading_period (id) ON DELETE CASCADE,
  year_id           TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name              TEXT NOT NULL CHECK (length(trim(name)) > 0),
  assigned_date     TEXT NOT NULL,
  due_date          TEXT NOT NULL,
  points_possible   INTEGER NOT NULL CHECK (points_possible >= 0),
  description       TEXT,
  sort              INTEGER NOT NULL DEFAULT 0,
  created_at        TEXT NOT NULL,
  updated_at        TEXT NOT NULL,
  voided_at         TEXT,
  void_reason       TEXT,
  CHECK (assigned_date <= due_date),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_assignment_subject ON assignment (subject_id, grading_period_id, sort);
CREATE INDEX idx_assignment_due ON assignment (subject_id, due_date);
CREATE INDEX idx_assignment_category ON assignment (category_id);
CREATE INDEX idx_assignment_period ON assignment (grading_period_id);

-- A cell of the gradebook: points or a status. A blank cell has no row.
CREATE TABLE score (
  id            TEXT PRIMARY KEY,
  assignment_id TEXT NOT NULL REFERENCES assignment (id) ON DELETE CASCADE,
  student_id    TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  earned        INTEGER CHECK (earned >= 0),
  status        TEXT CHECK (status IN ('missing', 'excused', 'not-assessed')),
  late          INTEGER NOT NULL DEFAULT 0 CHECK (late IN (0, 1)),
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL,
  CHECK ((earned IS NULL) <> (status IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_score_unique ON score (assignment_id, student_id);
CREATE INDEX idx_score_student ON score (student_id);

CREATE TABLE assignment_copy (
  id             TEXT PRIMARY KEY,
  source_id      TEXT NOT NULL REFERENCES assignment (id) ON DELETE CASCADE,
  destination_id TEXT NOT NULL REFERENCES assignment (id) ON DELETE CASCADE,
  copied_at      TEXT NOT NULL,
  CHECK (source_id <> destination_id)
) STRICT;
CREATE UNIQUE INDEX idx_assignment_copy_dest ON assignment_copy (destination_id);
