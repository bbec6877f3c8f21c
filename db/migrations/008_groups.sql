-- Groups, the fair picker and class jobs, with the rules about who works with whom.

-- A pair is unordered; the smaller id is written into student_a.
CREATE TABLE section_constraint (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  student_a  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  student_b  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  kind       TEXT NOT NULL CHECK (kind IN ('keep-apart', 'keep-together')),
  note       TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (student_a <> student_b)
) STRICT;
CREATE UNIQUE INDEX idx_section_constraint_pair ON section_constraint (section_id, student_a, student_b, kind);
CREATE INDEX idx_section_constraint_section ON section_constraint (section_id, kind);

CREATE TABLE student_level_tag (
  id         TEXT PRIMARY KEY,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  subject_id TEXT NOT NULL REFERENCES subject (id) ON DELETE CASCADE,
  level      INTEGER NOT NULL CHECK (level IN (1, 2, 3)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_level_tag_unique ON student_level_tag (student_id, section_id, subject_id);
CREATE INDEX idx_level_tag_subject ON student_level_tag (subject_id, level);

-- A grouping that was made. It has a name once the teacher keeps it for reuse.
CREATE TABLE group_set (
  id           TEXT PRIMARY KEY,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id   TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  name         TEXT,
  subject_id   TEXT REFERENCES subject (id) ON DELETE SET NULL,
  mode         TEXT NOT NULL CHECK (mode IN ('random', 'balanced', 'minimize-repeats', 'manual')),
  generated_on TEXT NOT NULL,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL
) STRICT;
CREATE INDEX idx_group_set_section ON group_set (section_id, generated_on DESC);
CREATE INDEX idx_group_set_named ON group_set (section_id, name);

CREATE TABLE group_set_group (
  id           TEXT PRIMARY KEY,
  group_set_id TEXT NOT NULL REFERENCES group_set (id) ON DELETE CASCADE,
  label        TEXT NOT NULL,
  sort         INTEGER NOT NULL DEFAULT 0
) STRICT;
CREATE INDEX idx_group_set_group_set ON group_set_group (group_set_id, sort);

CREATE TABLE group_member (
  id         TEXT PRIMARY KEY,
  group_id   TEXT NOT NULL REFERENCES group_set_group (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE
) STRICT;
CREATE UNIQUE INDEX idx_group_member_unique ON group_member (group_id, student_id);
CREATE INDEX idx_group_member_student ON group_member (student_id);

CREATE TABLE picker_session (
  id           TEXT PRIMARY KEY,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id   TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  session_date TEXT NOT NULL,
  created_at   TEXT NOT NULL
) STRICT;
CREATE INDEX idx_picker_session_section ON picker_session (section_id, session_date DESC);

-- Who was in the room when the session was opened.
CREATE TABLE picker_session_participant (
  id         TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES picker_session (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE
) STRICT;
CREATE UNIQUE INDEX idx_picker_participant_unique ON picker_session_participant (session_id, student_id);
CREATE INDEX idx_picker_participant_student ON picker_session_participant (student_id);

-- A skipped child was not ready. That is no participation and never counts as a pick.
CREATE TABLE picker_pick (
  id         TEXT PRIMARY KEY,
  session_id TEXT NOT NULL REFERENCES picker_session (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  outcome    TEXT NOT NULL CHECK (outcome IN ('picked', 'skipped')),
  sort       INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL
) STRICT;
CREATE INDEX idx_picker_pick_session ON picker_pick (session_id, sort);
CREATE INDEX idx_picker_pick_student ON picker_pick (student_id, outcome);

-- Days on which a child is not called on, both ends included. Without a class it holds in every class.
CREATE TABLE cold_call_free (
  id         TEXT PRIMARY KEY,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  section_id TEXT REFERENCES section (id) ON DELETE CASCADE,
  from_date  TEXT NOT NULL,
  until_date TEXT,
  note       TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (until_date IS NULL OR from_date <= until_date)
) STRICT;
CREATE INDEX idx_cold_call_free_student ON cold_call_free (student_id, from_date);

CREATE TABLE class_job (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_class_job_name ON class_job (section_id, name);
CREATE INDEX idx_class_job_section ON class_job (section_id, sort);

-- Who holds a job in a week. Week 0 is the first of the school year.
CREATE TABLE job_assignment (
  id         TEXT PRIMARY KEY,
  job_id     TEXT NOT NULL REFERENCES class_job (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  week_index INTEGER NOT NULL,
  mode       TEXT NOT NULL CHECK (mode IN ('rotate', 'manual')),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_job_assignment_week ON job_assignment (job_id, week_index);
CREATE INDEX idx_job_assignment_student ON job_assignment (student_id, week_index);
CREATE INDEX idx_job_assignment_section ON job_assignment (section_id, week_index);
