-- The live lesson: timers, the rotation board, and what interrupted it.

-- A preset without a class is there in every class.
CREATE TABLE timer_preset (
  id         TEXT PRIMARY KEY,
  section_id TEXT REFERENCES section (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  seconds    INTEGER NOT NULL CHECK (seconds BETWEEN 1 AND 36000),
  sort       INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_timer_preset_section_name ON timer_preset (section_id, name) WHERE section_id IS NOT NULL;
CREATE UNIQUE INDEX idx_timer_preset_shared_name ON timer_preset (name) WHERE section_id IS NULL;
CREATE INDEX idx_timer_preset_sort ON timer_preset (sort, name);

CREATE TABLE station (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_station_name ON station (section_id, name);
CREATE INDEX idx_station_section ON station (section_id, sort);

-- position is how many times the groups have moved on. The newest board of a class and date is the one in use.
CREATE TABLE rotation_board (
  id           TEXT PRIMARY KEY,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id   TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  group_set_id TEXT REFERENCES group_set (id) ON DELETE SET NULL,
  minutes      INTEGER NOT NULL DEFAULT 10 CHECK (minutes BETWEEN 1 AND 180),
  position     INTEGER NOT NULL DEFAULT 0 CHECK (position >= 0),
  board_date   TEXT NOT NULL,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL
) STRICT;
CREATE INDEX idx_rotation_board_section ON rotation_board (section_id, board_date DESC);

CREATE TABLE interruption_category (
  id         TEXT PRIMARY KEY,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_interruption_category_name ON interruption_category (name);

-- Lost teaching time. It runs until ended_at is set; without a class, every class lost it.
CREATE TABLE interruption (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id  TEXT REFERENCES section (id) ON DELETE CASCADE,
  category_id TEXT REFERENCES interruption_category (id) ON DELETE SET NULL,
  started_at  TEXT NOT NULL,
  ended_at    TEXT,
  note        TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  CHECK (ended_at IS NULL OR started_at <= ended_at)
) STRICT;
CREATE INDEX idx_interruption_year ON interruption (year_id, started_at);
CREATE INDEX idx_interruption_open ON interruption (section_id, ended_at);
