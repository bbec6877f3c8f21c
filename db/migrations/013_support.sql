-- Support plans: what a child is entitled to, and what was tried.

CREATE TABLE support_designation (
  id           TEXT PRIMARY KEY,
  student_id   TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind         TEXT NOT NULL CHECK (kind IN ('iep', '504', 'rti', 'ell', 'gifted', 'other')),
  label        TEXT,
  rti_tier     INTEGER CHECK (rti_tier BETWEEN 1 AND 3),
  case_manager TEXT,
  provider     TEXT,
  review_date  TEXT,
  renewal_date TEXT,
  note         TEXT,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL,
  voided_at    TEXT,
  void_reason  TEXT,
  CHECK (kind <> 'rti' OR rti_tier IS NOT NULL),
  CHECK (kind <> 'other' OR (label IS NOT NULL AND length(trim(label)) > 0)),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_designation_student ON support_designation (student_id, kind);
CREATE INDEX idx_designation_review ON support_designation (year_id, review_date);

-- effective_until is the first day it no longer applies. A substitute sees a row only once the teacher says so.
CREATE TABLE accommodation (
  id               TEXT PRIMARY KEY,
  student_id       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  category         TEXT NOT NULL CHECK (
    category IN ('seating', 'testing', 'assignments', 'behavior', 'communication', 'medical', 'other')
  ),
  detail           TEXT NOT NULL CHECK (length(trim(detail)) > 0),
  effective_from   TEXT NOT NULL,
  effective_until  TEXT,
  include_for_subs INTEGER NOT NULL DEFAULT 0 CHECK (include_for_subs IN (0, 1)),
  created_at       TEXT NOT NULL,
  updated_at       TEXT NOT NULL,
  voided_at        TEXT,
  void_reason      TEXT,
  CHECK (effective_until IS NULL OR effective_from < effective_until),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_accommodation_student ON accommodation (student_id, effective_from);
CREATE INDEX idx_accommodation_subs ON accommodation (include_for_subs, effective_from);
CREATE INDEX idx_accommodation_category ON accommodation (category, student_id);

CREATE TABLE service_minutes (
  id               TEXT PRIMARY KEY,
  student_id       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  label            TEXT NOT NULL CHECK (length(trim(label)) > 0),
  minutes_per_week INTEGER NOT NULL CHECK (minutes_per_week BETWEEN 0 AND 3000),
  note             TEXT,
  created_at       TEXT NOT NULL,
  updated_at       TEXT NOT NULL
) STRICT;
CREATE INDEX idx_service_minutes_student ON service_minutes (student_id);

-- An intervention runs until something is decided about it.
CREATE TABLE intervention (
  id          TEXT PRIMARY KEY,
  student_id  TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name        TEXT NOT NULL CHECK (length(trim(name)) > 0),
  target      TEXT,
  start_date  TEXT NOT NULL,
  frequency   TEXT,
  decision    TEXT CHECK (decision IN ('continue', 'modify', 'exit', 'escalate')),
  decided_on  TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((decision IS NULL) = (decided_on IS NULL)),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_intervention_student ON intervention (student_id, start_date DESC);

-- The evidence a teacher brings to a meeting. A correction is a further note.
CREATE TABLE intervention_note (
  id              TEXT PRIMARY KEY,
  intervention_id TEXT NOT NULL REFERENCES intervention (id) ON DELETE CASCADE,
  noted_on        TEXT NOT NULL,
  body            TEXT NOT NULL CHECK (length(trim(body)) > 0),
  created_at      TEXT NOT NULL
) STRICT;
CREATE INDEX idx_intervention_note_timeline ON intervention_note (intervention_id, noted_on);
