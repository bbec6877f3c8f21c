-- Parent conferences: a round of days, the hours the teacher is there, and who comes when.

CREATE TABLE conference_round (
  id             TEXT PRIMARY KEY,
  year_id        TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name           TEXT NOT NULL CHECK (length(trim(name)) > 0),
  from_date      TEXT NOT NULL,
  to_date        TEXT NOT NULL,
  slot_minutes   INTEGER NOT NULL CHECK (slot_minutes BETWEEN 5 AND 120),
  buffer_minutes INTEGER NOT NULL DEFAULT 0 CHECK (buffer_minutes BETWEEN 0 AND 60),
  created_at     TEXT NOT NULL,
  updated_at     TEXT NOT NULL,
  CHECK (from_date <= to_date)
) STRICT;
CREATE INDEX idx_conference_round_year ON conference_round (year_id, from_date);

CREATE TABLE conference_window (
  id         TEXT PRIMARY KEY,
  round_id   TEXT NOT NULL REFERENCES conference_round (id) ON DELETE CASCADE,
  day_date   TEXT NOT NULL,
  start_time TEXT NOT NULL,
  end_time   TEXT NOT NULL,
  created_at TEXT NOT NULL,
  CHECK (start_time < end_time)
) STRICT;
CREATE INDEX idx_conference_window_round ON conference_window (round_id, day_date, start_time);

CREATE TABLE conference_break (
  id         TEXT PRIMARY KEY,
  round_id   TEXT NOT NULL REFERENCES conference_round (id) ON DELETE CASCADE,
  day_date   TEXT NOT NULL,
  start_time TEXT NOT NULL,
  end_time   TEXT NOT NULL,
  label      TEXT,
  created_at TEXT NOT NULL,
  CHECK (start_time < end_time)
) STRICT;
CREATE INDEX idx_conference_break_round ON conference_break (round_id, day_date, start_time);

-- Households that meet apart have an appointment each. contact_entry_id is what a held one filed.
CREATE TABLE conference_appointment (
  id                   TEXT PRIMARY KEY,
  round_id             TEXT NOT NULL REFERENCES conference_round (id) ON DELETE CASCADE,
  student_id           TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  starts_at            TEXT,
  ends_at              TEXT,
  status               TEXT NOT NULL DEFAULT 'unscheduled' CHECK (
    status IN ('unscheduled', 'scheduled', 'held', 'no-show', 'rescheduled', 'cancelled')
  ),
  modality             TEXT NOT NULL DEFAULT 'in-person' CHECK (modality IN ('in-person', 'phone', 'video', 'other')),
  location             TEXT,
  interpreter_state    TEXT NOT NULL DEFAULT 'none' CHECK (
    interpreter_state IN ('none', 'requested', 'confirmed', 'declined')
  ),
  interpreter_language TEXT,
  outcome_note         TEXT,
  contact_entry_id     TEXT REFERENCES contact_entry (id) ON DELETE SET NULL,
  created_at           TEXT NOT NULL,
  updated_at           TEXT NOT NULL,
  voided_at            TEXT,
  void_reason          TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL)),
  CHECK ((starts_at IS NULL) = (ends_at IS NULL)),
  CHECK (ends_at IS NULL OR starts_at < ends_at),
  CHECK (status = 'unscheduled' OR starts_at IS NOT NULL),
  CHECK (interpreter_state <> 'none' OR interpreter_language IS NULL)
) STRICT;
CREATE INDEX idx_conference_appointment_round ON conference_appointment (round_id, starts_at);
CREATE INDEX idx_conference_appointment_student ON conference_appointment (student_id, round_id);

CREATE TABLE conference_recipient (
  id             TEXT PRIMARY KEY,
  appointment_id TEXT NOT NULL REFERENCES conference_appointment (id) ON DELETE CASCADE,
  adult_id       TEXT NOT NULL REFERENCES adult (id) ON DELETE CASCADE,
  created_at     TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_conference_recipient_unique ON conference_recipient (appointment_id, adult_id);
CREATE INDEX idx_conference_recipient_adult ON conference_recipient (adult_id);

CREATE TABLE conference_prep (
  id                     TEXT PRIMARY KEY,
  round_id               TEXT NOT NULL REFERENCES conference_round (id) ON DELETE CASCADE,
  student_id             TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  strengths              TEXT,
  concerns               TEXT,
  goals                  TEXT,
  discussion_points      TEXT,
  include_support_detail INTEGER NOT NULL DEFAULT 0 CHECK (include_support_detail IN (0, 1)),
  created_at             TEXT NOT NULL,
  updated_at             TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_conference_prep_unique ON conference_prep (round_id, student_id);
