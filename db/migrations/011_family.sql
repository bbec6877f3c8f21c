-- The adults around a child: who may collect, how the child gets home, and every contact with the family.

CREATE TABLE adult (
  id                 TEXT PRIMARY KEY,
  student_id         TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  kind               TEXT NOT NULL CHECK (kind IN ('guardian', 'other')),
  name               TEXT NOT NULL CHECK (length(trim(name)) > 0),
  relationship       TEXT,
  email              TEXT,
  preferred_language TEXT,
  priority           INTEGER NOT NULL DEFAULT 1 CHECK (priority >= 1),
  lives_with         INTEGER NOT NULL DEFAULT 0 CHECK (lives_with IN (0, 1)),
  note               TEXT,
  created_at         TEXT NOT NULL,
  updated_at         TEXT NOT NULL,
  voided_at          TEXT,
  void_reason        TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_adult_student ON adult (student_id, priority);

CREATE TABLE adult_phone (
  id         TEXT PRIMARY KEY,
  adult_id   TEXT NOT NULL REFERENCES adult (id) ON DELETE CASCADE,
  label      TEXT NOT NULL,
  number     TEXT NOT NULL CHECK (length(trim(number)) > 0),
  sort       INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX idx_adult_phone_adult ON adult_phone (adult_id, sort);

-- Pages say at most that a custody note exists, never what it says.
CREATE TABLE family_note (
  id          TEXT PRIMARY KEY,
  student_id  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  body        TEXT NOT NULL CHECK (length(trim(body)) > 0),
  severity    TEXT NOT NULL DEFAULT 'info' CHECK (severity IN ('info', 'caution', 'critical')),
  is_custody  INTEGER NOT NULL DEFAULT 0 CHECK (is_custody IN (0, 1)),
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_family_note_student ON family_note (student_id, is_custody);

CREATE TABLE medical_contact (
  id            TEXT PRIMARY KEY,
  student_id    TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  kind          TEXT NOT NULL CHECK (kind IN ('doctor', 'dentist', 'insurance', 'other')),
  name          TEXT NOT NULL CHECK (length(trim(name)) > 0),
  phone         TEXT,
  policy_number TEXT,
  note          TEXT,
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL
) STRICT;
CREATE INDEX idx_medical_contact_student ON medical_contact (student_id, kind);

-- Whether an adult may collect the child, from the first day up to, not including, the last.
CREATE TABLE pickup_authorization (
  id              TEXT PRIMARY KEY,
  student_id      TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  adult_id        TEXT NOT NULL REFERENCES adult (id) ON DELETE CASCADE,
  status          TEXT NOT NULL CHECK (status IN ('authorized', 'not-authorized')),
  note            TEXT,
  effective_from  TEXT NOT NULL,
  effective_until TEXT,
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  CHECK (effective_until IS NULL OR effective_from < effective_until)
) STRICT;
CREATE INDEX idx_pickup_student ON pickup_authorization (student_id, effective_from);
CREATE INDEX idx_pickup_adult ON pickup_authorization (adult_id, effective_from);

-- One answer per adult on any date.
CREATE TRIGGER trg_pickup_no_overlap_insert
BEFORE INSERT ON pickup_authorization
FOR EACH ROW
WHEN EXISTS (
  SELECT 1 FROM pickup_authorization other
  WHERE other.adult_id = NEW.adult_id
    AND NEW.effective_from < COALESCE(other.effective_until, '9999-12-31')
    AND other.effective_from < COALESCE(NEW.effective_until, '9999-12-31')
)
BEGIN
  SELECT RAISE(ABORT, 'pickup authority overlaps an existing range for this adult');
END;

CREATE TRIGGER trg_pickup_no_overlap_update
BEFORE UPDATE ON pickup_authorization
FOR EACH ROW
WHEN EXISTS (
  SELECT 1 FROM pickup_authorization other
  WHERE other.adult_id = NEW.adult_id
    AND other.id <> NEW.id
    AND NEW.effective_from < COALESCE(other.effective_until, '9999-12-31')
    AND other.effective_from < COALESCE(NEW.effective_until, '9999-12-31')
)
BEGIN
  SELECT RAISE(ABORT, 'pickup authority overlaps an existing range for this adult');
END;

-- authorization_id may name a range that a later one has replaced, so it is no foreign key.
CREATE TABLE pickup_revision (
  id               TEXT PRIMARY KEY,
  authorization_id TEXT NOT NULL,
  student_id       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  adult_id         TEXT NOT NULL REFERENCES adult (id) ON DELETE CASCADE,
  action           TEXT NOT NULL CHECK (action IN ('created', 'clipped', 'split', 'superseded', 'edited')),
  previous_status  TEXT,
  previous_from    TEXT,
  previous_until   TEXT,
  reason           TEXT,
  changed_at       TEXT NOT NULL
) STRICT;
CREATE INDEX idx_pickup_revision_student ON pickup_revision (student_id, changed_at);
CREATE INDEX idx_pickup_revision_auth ON pickup_revision (authorization_id);

-- The usual way home. anchor_date lies in week A of an alternating pattern.
CREATE TABLE dismissal_pattern (
  id          TEXT PRIMARY KEY,
  student_id  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind        TEXT NOT NULL CHECK (kind IN ('uniform', 'per-weekday', 'alternating')),
  anchor_date TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  CHECK (kind <> 'alternating' OR anchor_date IS NOT NULL)
) STRICT;
CREATE UNIQUE INDEX idx_dismissal_pattern_student ON dismissal_pattern (student_id, year_id);

-- 1 to 5 are Monday to Friday, 0 is every day.
CREATE TABLE dismissal_slot (
  id         TEXT PRIMARY KEY,
  pattern_id TEXT NOT NULL REFERENCES dismissal_pattern (id) ON DELETE CASCADE,
  weekday    INTEGER NOT NULL CHECK (weekday BETWEEN 0 AND 5),
  week       TEXT CHECK (week IN ('A', 'B')),
  method     TEXT NOT NULL CHECK (method IN ('bus', 'pickup', 'walker', 'after-care', 'other')),
  detail     TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_dismissal_slot_alternating ON dismissal_slot (pattern_id, weekday, week)
  WHERE week IS NOT NULL;
CREATE UNIQUE INDEX idx_dismissal_slot_plain ON dismissal_slot (pattern_id, weekday) WHERE week IS NULL;

-- One day that differs. Without a method it says that the usual way home holds after all.
CREATE TABLE dismissal_override (
  id            TEXT PRIMARY KEY,
  student_id    TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id       TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  day_date      TEXT NOT NULL,
  method        TEXT CHECK (method IN ('bus', 'pickup', 'walker', 'after-care', 'other')),
  detail        TEXT,
  authorized_by TEXT,
  note          TEXT,
  entered_at    TEXT NOT NULL,
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL,
  voided_at     TEXT,
  void_reason   TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_dismissal_override_lookup ON dismissal_override (student_id, day_date, voided_at);

-- One conversation, which may be about several children.
CREATE TABLE contact_call (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  occurred_at TEXT NOT NULL,
  method      TEXT NOT NULL CHECK (
    method IN ('call', 'email', 'text', 'in-person', 'video', 'note-home', 'app', 'other')
  ),
  direction   TEXT NOT NULL CHECK (direction IN ('out', 'in')),
  tone        TEXT NOT NULL CHECK (tone IN ('positive', 'neutral', 'concern')),
  common_note TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL
) STRICT;
CREATE INDEX idx_contact_call_year ON contact_call (year_id, occurred_at DESC);

CREATE TABLE contact_entry (
  id             TEXT PRIMARY KEY,
  call_id        TEXT NOT NULL REFERENCES contact_call (id) ON DELETE CASCADE,
  student_id     TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  summary        TEXT,
  outcome        TEXT,
  follow_up_date TEXT,
  created_at     TEXT NOT NULL,
  updated_at     TEXT NOT NULL,
  voided_at      TEXT,
  void_reason    TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_contact_entry_unique ON contact_entry (call_id, student_id);
CREATE INDEX idx_contact_entry_student ON contact_entry (student_id, created_at DESC);

CREATE TABLE contact_entry_topic (
  id       TEXT PRIMARY KEY,
  entry_id TEXT NOT NULL REFERENCES contact_entry (id) ON DELETE CASCADE,
  topic    TEXT NOT NULL CHECK (
    topic IN ('academic', 'behavior', 'positive', 'logistics', 'health', 'attendance', 'conference')
  )
) STRICT;
CREATE UNIQUE INDEX idx_contact_topic_unique ON contact_entry_topic (entry_id, topic);

CREATE TABLE contact_entry_recipient (
  id       TEXT PRIMARY KEY,
  entry_id TEXT NOT NULL REFERENCES contact_entry (id) ON DELETE CASCADE,
  adult_id TEXT NOT NULL REFERENCES adult (id) ON DELETE CASCADE
) STRICT;
CREATE UNIQUE INDEX idx_contact_recipient_unique ON contact_entry_recipient (entry_id, adult_id);
CREATE INDEX idx_contact_recipient_adult ON contact_entry_recipient (adult_id);
