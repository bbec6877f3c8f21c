-- Incidents and recognitions. What was written stays as written: a new wording is a new version.

CREATE TABLE behavior_category (
  id         TEXT PRIMARY KEY,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  kind       TEXT NOT NULL CHECK (kind IN ('incident', 'positive')),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_behavior_category_name ON behavior_category (year_id, kind, name);
CREATE INDEX idx_behavior_category_year ON behavior_category (year_id, kind, sort);

-- occurred_at is when it happened and can be corrected; recorded_at is when it was saved and cannot.
CREATE TABLE behavior_entry (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  category_id TEXT REFERENCES behavior_category (id) ON DELETE SET NULL,
  kind        TEXT NOT NULL CHECK (kind IN ('incident', 'positive')),
  severity    TEXT CHECK (severity IN ('minor', 'major', 'office-referral')),
  location    TEXT,
  section_id  TEXT REFERENCES section (id) ON DELETE SET NULL,
  occurred_at TEXT NOT NULL,
  recorded_at TEXT NOT NULL,
  unresolved  INTEGER NOT NULL DEFAULT 0 CHECK (unresolved IN (0, 1)),
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK (severity IS NULL OR kind = 'incident'),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_behavior_entry_year ON behavior_entry (year_id, occurred_at DESC);
CREATE INDEX idx_behavior_entry_section ON behavior_entry (section_id, occurred_at DESC);
CREATE INDEX idx_behavior_entry_kind ON behavior_entry (year_id, kind, occurred_at DESC);

CREATE TABLE behavior_entry_student (
  id               TEXT PRIMARY KEY,
  entry_id         TEXT NOT NULL REFERENCES behavior_entry (id) ON DELETE CASCADE,
  student_id       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  parent_contacted INTEGER NOT NULL DEFAULT 0 CHECK (parent_contacted IN (0, 1)),
  follow_up_date   TEXT,
  created_at       TEXT NOT NULL,
  updated_at       TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_behavior_entry_student ON behavior_entry_student (entry_id, student_id);
CREATE INDEX idx_behavior_student ON behavior_entry_student (student_id);

-- The narrative and the action taken, version by version.
CREATE TABLE behavior_text (
  id         TEXT PRIMARY KEY,
  entry_id   TEXT NOT NULL REFERENCES behavior_entry (id) ON DELETE CASCADE,
  field      TEXT NOT NULL CHECK (field IN ('narrative', 'action')),
  body       TEXT NOT NULL,
  version    INTEGER NOT NULL CHECK (version >= 1),
  unresolved INTEGER NOT NULL DEFAULT 0 CHECK (unresolved IN (0, 1)),
  created_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_behavior_text_version ON behavior_text (entry_id, field, version);
CREATE INDEX idx_behavior_text_entry ON behavior_text (entry_id, field, version DESC);

-- What was written about one child's part in an entry, version by version.
CREATE TABLE behavior_involvement_text (
  id         TEXT PRIMARY KEY,
  entry_id   TEXT NOT NULL REFERENCES behavior_entry (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  body       TEXT NOT NULL,
  version    INTEGER NOT NULL CHECK (version >= 1),
  unresolved INTEGER NOT NULL DEFAULT 0 CHECK (unresolved IN (0, 1)),
  created_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_involvement_text_version ON behavior_involvement_text (entry_id, student_id, version);
CREATE INDEX idx_involvement_text_entry ON behavior_involvement_text (entry_id, student_id, version DESC);

CREATE TABLE behavior_revision (
  id          TEXT PRIMARY KEY,
  entry_id    TEXT NOT NULL REFERENCES behavior_entry (id) ON DELETE CASCADE,
  before_json TEXT NOT NULL,
  after_json  TEXT NOT NULL,
  changed_at  TEXT NOT NULL,
  note        TEXT
) STRICT;
CREATE INDEX idx_behavior_revision_entry ON behavior_revision (entry_id, changed_at DESC);

-- A child named in the text of an entry. owner_student_id says whose involvement note it stands in.
CREATE TABLE behavior_mention (
  id               TEXT PRIMARY KEY,
  entry_id         TEXT NOT NULL REFERENCES behavior_entry (id) ON DELETE CASCADE,
  field            TEXT NOT NULL CHECK (field IN ('narrative', 'action', 'involvement')),
  owner_student_id TEXT REFERENCES student (id) ON DELETE CASCADE,
  student_id       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  token            TEXT NOT NULL,
  created_at       TEXT NOT NULL
) STRICT;
CREATE INDEX idx_behavior_mention_entry ON behavior_mention (entry_id);
CREATE INDEX idx_behavior_mention_student ON behavior_mention (student_id);

CREATE TRIGGER trg_behavior_recorded_at_immutable
BEFORE UPDATE ON behavior_entry
FOR EACH ROW
WHEN NEW.recorded_at IS NOT OLD.recorded_at
BEGIN
  SELECT RAISE(ABORT, 'recorded-at is immutable — edit occurred-at instead');
END;

CREATE TRIGGER trg_behavior_entry_no_delete
BEFORE DELETE ON behavior_entry
FOR EACH ROW
WHEN (SELECT status FROM school_year WHERE id = OLD.year_id) = 'active'
BEGIN
  SELECT RAISE(ABORT, 'behavior entries are voided with a reason, never deleted');
END;

CREATE TRIGGER trg_behavior_text_no_update
BEFORE UPDATE ON behavior_text
FOR EACH ROW
WHEN NEW.body <> OLD.body OR NEW.field <> OLD.field OR NEW.version <> OLD.version
BEGIN
  SELECT RAISE(ABORT, 'behavior text is append-only — add a new version instead of editing');
END;

-- Text goes only together with its entry.
CREATE TRIGGER trg_behavior_text_no_delete
BEFORE DELETE ON behavior_text
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM behavior_entry WHERE id = OLD.entry_id)
BEGIN
  SELECT RAISE(ABORT, 'behavior text is append-only — it cannot be deleted');
END;

CREATE TRIGGER trg_involvement_text_no_update
BEFORE UPDATE ON behavior_involvement_text
FOR EACH ROW
WHEN NEW.body <> OLD.body
BEGIN
  SELECT RAISE(ABORT, 'involvement notes are append-only — add a new version instead of editing');
END;

CREATE TRIGGER trg_involvement_text_no_delete
BEFORE DELETE ON behavior_involvement_text
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM behavior_entry WHERE id = OLD.entry_id)
BEGIN
  SELECT RAISE(ABORT, 'involvement notes are append-only — they cannot be deleted');
END;
