-- The frame every record hangs in: school years, classes, subjects, children and the settings.
-- Ids are random UUIDs, dates are YYYY-MM-DD, times are local YYYY-MM-DDTHH:MM:SS.
-- Something a teacher removes keeps its row: voided_at says when, void_reason says why.

CREATE TABLE app_setting (
  key        TEXT PRIMARY KEY,
  value_json TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;

-- One encrypted file on disk. Its name and type live only inside that file.
CREATE TABLE blob (
  id          TEXT PRIMARY KEY CHECK (length(id) = 32 AND id NOT GLOB '*[^0-9a-f]*'),
  byte_size   INTEGER NOT NULL CHECK (byte_size >= 0),
  created_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;

CREATE TABLE school_year (
  id         TEXT PRIMARY KEY,
  label      TEXT NOT NULL,
  start_date TEXT NOT NULL,
  end_date   TEXT NOT NULL,
  status     TEXT NOT NULL DEFAULT 'active' CHECK (status IN ('active', 'archived')),
  closed_at  TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (start_date < end_date),
  CHECK (date(start_date) IS NOT NULL AND date(end_date) IS NOT NULL),
  CHECK ((status = 'archived') = (closed_at IS NOT NULL))
) STRICT;
CREATE UNIQUE INDEX idx_school_year_label ON school_year (label);

CREATE TABLE grading_period (
  id         TEXT PRIMARY KEY,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  label      TEXT NOT NULL,
  sort       INTEGER NOT NULL,
  start_date TEXT NOT NULL,
  end_date   TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (start_date <= end_date)
) STRICT;
CREATE UNIQUE INDEX idx_grading_period_sort ON grading_period (year_id, sort);
CREATE INDEX idx_grading_period_year ON grading_period (year_id, start_date);

-- The marked dates only. An unmarked weekday within the year is a school day.
CREATE TABLE calendar_day (
  id         TEXT PRIMARY KEY,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  day_date   TEXT NOT NULL,
  kind       TEXT NOT NULL CHECK (kind IN ('school', 'holiday', 'half-day', 'no-school')),
  label      TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_calendar_day_unique ON calendar_day (year_id, day_date);
CREATE INDEX idx_calendar_day_kind ON calendar_day (year_id, kind, day_date);

-- A class, in the teacher's words.
CREATE TABLE section (
  id            TEXT PRIMARY KEY,
  year_id       TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name          TEXT NOT NULL,
  grade_level   TEXT NOT NULL,
  grade_profile TEXT NOT NULL DEFAULT 'numeric' CHECK (grade_profile IN ('mark-scale', 'numeric')),
  color         TEXT,
  sort          INTEGER NOT NULL DEFAULT 0,
  is_homeroom   INTEGER NOT NULL DEFAULT 0 CHECK (is_homeroom IN (0, 1)),
  active        INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL
) STRICT;
CREATE INDEX idx_section_year ON section (year_id, sort, name);

CREATE TABLE subject (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  name       TEXT NOT NULL,
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_subject_name ON subject (section_id, name);
CREATE INDEX idx_subject_section ON subject (section_id, sort);

-- A child. The record outlives the school year; an enrollment ties it to a class of one.
CREATE TABLE student (
  id             TEXT PRIMARY KEY,
  first_name     TEXT NOT NULL,
  last_name      TEXT NOT NULL,
  preferred_name TEXT,
  date_of_birth  TEXT,
  active         INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  photo_blob_id  TEXT REFERENCES blob (id) ON DELETE SET NULL,
  created_at     TEXT NOT NULL,
  updated_at     TEXT NOT NULL,
  voided_at      TEXT,
  void_reason    TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_student_name ON student (last_name, first_name);
CREATE INDEX idx_student_active ON student (active, last_name, first_name);

CREATE TABLE enrollment (
  id          TEXT PRIMARY KEY,
  student_id  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  section_id  TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  join_date   TEXT NOT NULL,
  leave_date  TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK (leave_date IS NULL OR join_date <= leave_date),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_enrollment_student ON enrollment (student_id, join_date);
CREATE INDEX idx_enrollment_section ON enrollment (section_id, join_date);
CREATE INDEX idx_enrollment_year ON enrollment (year_id, student_id);

-- Which class is a child's homeroom, and so takes the attendance, from one date to another.
CREATE TABLE homeroom_designation (
  id            TEXT PRIMARY KEY,
  student_id    TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  enrollment_id TEXT NOT NULL REFERENCES enrollment (id) ON DELETE CASCADE,
  section_id    TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  year_id       TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  start_date    TEXT NOT NULL,
  end_date      TEXT,
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL,
  CHECK (end_date IS NULL OR start_date <= end_date)
) STRICT;
CREATE INDEX idx_homeroom_student ON homeroom_designation (student_id, start_date);
CREATE INDEX idx_homeroom_section ON homeroom_designation (section_id, start_date);

-- A child has at most one homeroom on any date.
CREATE TRIGGER trg_homeroom_no_overlap_insert
BEFORE INSERT ON homeroom_designation
FOR EACH ROW
WHEN EXISTS (
  SELECT 1 FROM homeroom_designation other
  WHERE other.student_id = NEW.student_id
    AND other.start_date <= COALESCE(NEW.end_date, '9999-12-31')
    AND COALESCE(other.end_date, '9999-12-31') >= NEW.start_date
)
BEGIN
  SELECT RAISE(ABORT, 'homeroom designation overlaps an existing range for this student');
END;

CREATE TRIGGER trg_homeroom_no_overlap_update
BEFORE UPDATE ON homeroom_designation
FOR EACH ROW
WHEN EXISTS (
  SELECT 1 FROM homeroom_designation other
  WHERE other.student_id = NEW.student_id
    AND other.id <> OLD.id
    AND other.start_date <= COALESCE(NEW.end_date, '9999-12-31')
    AND COALESCE(other.end_date, '9999-12-31') >= NEW.start_date
)
BEGIN
  SELECT RAISE(ABORT, 'homeroom designation overlaps an existing range for this student');
END;

-- What was on a child's record when a year closed. A merge of two records leaves these where they are.
CREATE TABLE year_snapshot (
  id              TEXT PRIMARY KEY,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  student_id      TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  payload_json    TEXT NOT NULL,
  payload_version INTEGER NOT NULL DEFAULT 1,
  captured_at     TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_year_snapshot_unique ON year_snapshot (year_id, student_id);

-- A grade as the family received it. It never changes; a correction is a new row that supersedes the old one.
CREATE TABLE issuance_record (
  id                TEXT PRIMARY KEY,
  student_id        TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  subject_id        TEXT NOT NULL REFERENCES subject (id) ON DELETE CASCADE,
  grading_period_id TEXT NOT NULL REFERENCES grading_period (id) ON DELETE CASCADE,
  year_id           TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  computed_value    TEXT NOT NULL,
  scale_rendering   TEXT NOT NULL,
  comment           TEXT,
  document_ref      TEXT,
  issued_at         TEXT NOT NULL,
  supersedes_id     TEXT REFERENCES issuance_record (id) ON DELETE RESTRICT,
  created_at        TEXT NOT NULL
) STRICT;
CREATE INDEX idx_issuance_student ON issuance_record (student_id, grading_period_id);
CREATE INDEX idx_issuance_period ON issuance_record (grading_period_id, subject_id);
-- A record is corrected once at most, so a chain of corrections never forks.
CREATE UNIQUE INDEX idx_issuance_supersedes ON issuance_record (supersedes_id) WHERE supersedes_id IS NOT NULL;

CREATE TRIGGER trg_issuance_immutable
BEFORE UPDATE ON issuance_record
FOR EACH ROW
BEGIN
  SELECT RAISE(ABORT, 'issuance records are immutable — issue a corrected copy instead');
END;

CREATE TRIGGER trg_issuance_no_delete
BEFORE DELETE ON issuance_record
FOR EACH ROW
WHEN (SELECT status FROM school_year WHERE id = OLD.year_id) = 'active'
BEGIN
  SELECT RAISE(ABORT, 'issuance records are immutable — they cannot be deleted');
END;
