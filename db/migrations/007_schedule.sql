-- The shape of the teaching day: the cycle of a year, what runs on each of its days, and the dates that differ.

CREATE TABLE schedule_cycle (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind        TEXT NOT NULL CHECK (kind IN ('weekly', 'rotating')),
  anchor_date TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  CHECK ((kind = 'rotating') = (anchor_date IS NOT NULL))
) STRICT;
CREATE UNIQUE INDEX idx_schedule_cycle_year ON schedule_cycle (year_id);

-- A rotation uses a handful of ordinals. The others give its days a place to wait while they are put in order.
CREATE TABLE cycle_day (
  id         TEXT PRIMARY KEY,
  cycle_id   TEXT NOT NULL REFERENCES schedule_cycle (id) ON DELETE CASCADE,
  label      TEXT NOT NULL CHECK (length(trim(label)) > 0),
  ordinal    INTEGER NOT NULL CHECK (ordinal BETWEEN 0 AND 99),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_cycle_day_ordinal ON cycle_day (cycle_id, ordinal);

CREATE TABLE day_template (
  id         TEXT PRIMARY KEY,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  is_default INTEGER NOT NULL DEFAULT 0 CHECK (is_default IN (0, 1)),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_day_template_name ON day_template (year_id, name);
CREATE INDEX idx_day_template_year ON day_template (year_id, sort, name);

-- A block without a class belongs to the teacher's whole day.
CREATE TABLE schedule_block (
  id          TEXT PRIMARY KEY,
  template_id TEXT NOT NULL REFERENCES day_template (id) ON DELETE CASCADE,
  label       TEXT NOT NULL CHECK (length(trim(label)) > 0),
  start_time  TEXT NOT NULL,
  end_time    TEXT NOT NULL,
  section_id  TEXT REFERENCES section (id) ON DELETE SET NULL,
  subject_id  TEXT REFERENCES subject (id) ON DELETE SET NULL,
  location    TEXT,
  sort        INTEGER NOT NULL DEFAULT 0,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  CHECK (start_time < end_time)
) STRICT;
CREATE INDEX idx_schedule_block_template ON schedule_block (template_id, start_time);

CREATE TABLE cycle_day_template (
  cycle_day_id TEXT PRIMARY KEY REFERENCES cycle_day (id) ON DELETE CASCADE,
  template_id  TEXT NOT NULL REFERENCES day_template (id) ON DELETE CASCADE,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL
) STRICT;

-- Art, music, library: what a class leaves for on a day of the cycle.
CREATE TABLE special_assignment (
  id           TEXT PRIMARY KEY,
  cycle_day_id TEXT NOT NULL REFERENCES cycle_day (id) ON DELETE CASCADE,
  section_id   TEXT REFERENCES section (id) ON DELETE CASCADE,
  name         TEXT NOT NULL CHECK (length(trim(name)) > 0),
  start_time   TEXT NOT NULL,
  end_time     TEXT NOT NULL,
  location     TEXT,
  sort         INTEGER NOT NULL DEFAULT 0,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL,
  CHECK (start_time < end_time)
) STRICT;
CREATE INDEX idx_special_assignment_day ON special_assignment (cycle_day_id, start_time);

-- One date that runs another template, for one class or, without one, for the whole day.
CREATE TABLE schedule_exception (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  day_date    TEXT NOT NULL,
  template_id TEXT NOT NULL REFERENCES day_template (id) ON DELETE CASCADE,
  section_id  TEXT REFERENCES section (id) ON DELETE CASCADE,
  note        TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_schedule_exception_unique ON schedule_exception (year_id, day_date, COALESCE(section_id, ''));
CREATE INDEX idx_schedule_exception_date ON schedule_exception (year_id, day_date);

CREATE TABLE schedule_event (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  day_date    TEXT NOT NULL,
  kind        TEXT NOT NULL CHECK (
    kind IN ('assembly', 'field-trip', 'picture-day', 'fire-drill', 'deadline', 'other')
  ),
  title       TEXT NOT NULL CHECK (length(trim(title)) > 0),
  start_time  TEXT,
  end_time    TEXT,
  section_id  TEXT REFERENCES section (id) ON DELETE CASCADE,
  note        TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK (start_time IS NULL OR end_time IS NULL OR start_time <= end_time),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_schedule_event_date ON schedule_event (year_id, day_date);
CREATE INDEX idx_schedule_event_kind ON schedule_event (year_id, kind, day_date);
CREATE INDEX idx_schedule_event_section ON schedule_event (section_id, day_date);
