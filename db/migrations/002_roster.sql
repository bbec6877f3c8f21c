-- What a teacher knows about a child, roster imports, and two records of one child joined into one.

ALTER TABLE student ADD COLUMN pronunciation TEXT;
ALTER TABLE student ADD COLUMN gender TEXT;
-- The number the school gave the child.
ALTER TABLE student ADD COLUMN school_id TEXT;
ALTER TABLE student ADD COLUMN notes_to_self TEXT;
CREATE INDEX idx_student_school_id ON student (school_id) WHERE school_id IS NOT NULL;

CREATE TABLE health_flag (
  id          TEXT PRIMARY KEY,
  student_id  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  flag_type   TEXT NOT NULL CHECK (
    flag_type IN ('allergy', 'medication', 'condition', 'emergency-plan', 'evacuation-assistance', 'other')
  ),
  description TEXT NOT NULL,
  action      TEXT,
  severity    TEXT NOT NULL CHECK (severity IN ('info', 'caution', 'critical')),
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_health_flag_student ON health_flag (student_id, severity);
CREATE INDEX idx_health_flag_critical ON health_flag (student_id)
  WHERE severity = 'critical' AND voided_at IS NULL;

-- A private note never leaves the program, and neither does one that names a child nobody could identify.
CREATE TABLE student_note (
  id                     TEXT PRIMARY KEY,
  student_id             TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id                TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind                   TEXT NOT NULL CHECK (kind IN ('observation', 'private')),
  body                   TEXT NOT NULL,
  noted_on               TEXT NOT NULL,
  has_unresolved_mention INTEGER NOT NULL DEFAULT 0 CHECK (has_unresolved_mention IN (0, 1)),
  created_at             TEXT NOT NULL,
  updated_at             TEXT NOT NULL,
  voided_at              TEXT,
  void_reason            TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_student_note_student ON student_note (student_id, noted_on DESC);
CREATE INDEX idx_student_note_year ON student_note (year_id, noted_on DESC);
CREATE INDEX idx_student_note_kind ON student_note (student_id, kind, noted_on DESC);

CREATE TABLE student_note_edit (
  id            TEXT PRIMARY KEY,
  note_id       TEXT NOT NULL REFERENCES student_note (id) ON DELETE CASCADE,
  previous_body TEXT NOT NULL,
  edited_at     TEXT NOT NULL
) STRICT;
CREATE INDEX idx_student_note_edit_note ON student_note_edit (note_id, edited_at DESC);

CREATE TABLE import_batch (
  id            TEXT PRIMARY KEY,
  year_id       TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id    TEXT REFERENCES section (id) ON DELETE SET NULL,
  source_kind   TEXT NOT NULL CHECK (source_kind IN ('csv', 'paste', 'single')),
  source_label  TEXT,
  row_count     INTEGER NOT NULL CHECK (row_count >= 0),
  created_count INTEGER NOT NULL CHECK (created_count >= 0),
  created_at    TEXT NOT NULL
) STRICT;
CREATE INDEX idx_import_batch_year ON import_batch (year_id, created_at DESC);

CREATE TABLE import_batch_student (
  batch_id   TEXT NOT NULL REFERENCES import_batch (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  PRIMARY KEY (batch_id, student_id)
) STRICT;

-- One row per merge of two records of the same child, with everything as it was before.
CREATE TABLE merge_log (
  id                TEXT PRIMARY KEY,
  survivor_id       TEXT NOT NULL REFERENCES student (id) ON DELETE RESTRICT,
  merged_id         TEXT NOT NULL,
  before_state_json TEXT NOT NULL,
  performed_at      TEXT NOT NULL,
  CHECK (survivor_id <> merged_id)
) STRICT;
CREATE INDEX idx_merge_log_survivor ON merge_log (survivor_id, performed_at DESC);

-- The id of a merged-away record stays valid and leads, in one step, to the record that survived.
CREATE TABLE student_alias (
  alias_id     TEXT PRIMARY KEY REFERENCES student (id) ON DELETE RESTRICT,
  canonical_id TEXT NOT NULL REFERENCES student (id) ON DELETE RESTRICT,
  merge_log_id TEXT NOT NULL REFERENCES merge_log (id) ON DELETE RESTRICT,
  created_at   TEXT NOT NULL,
  CHECK (alias_id <> canonical_id)
) STRICT;
CREATE INDEX idx_student_alias_canonical ON student_alias (canonical_id);

CREATE TRIGGER trg_alias_no_chain_insert
BEFORE INSERT ON student_alias
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM student_alias WHERE alias_id = NEW.canonical_id)
BEGIN
  SELECT RAISE(ABORT, 'alias chain rejected: the chosen survivor has already been merged into another student');
END;

CREATE TRIGGER trg_alias_no_merge_canonical_insert
BEFORE INSERT ON student_alias
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM student_alias WHERE canonical_id = NEW.alias_id)
BEGIN
  SELECT RAISE(ABORT, 'alias chain rejected: that student already has merged records and must remain the survivor');
END;

CREATE TRIGGER trg_alias_no_chain_update
BEFORE UPDATE ON student_alias
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM student_alias WHERE alias_id = NEW.canonical_id AND alias_id <> NEW.alias_id)
BEGIN
  SELECT RAISE(ABORT, 'alias chain rejected: the chosen survivor has already been merged into another student');
END;

CREATE TRIGGER trg_alias_no_merge_canonical_update
BEFORE UPDATE ON student_alias
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM student_alias WHERE canonical_id = NEW.alias_id AND alias_id <> NEW.alias_id)
BEGIN
  SELECT RAISE(ABORT, 'alias chain rejected: that student already has merged records and must remain the survivor');
END;
