-- Sessions a child leaves the classroom for, alone (service) or with others (service_group). Days are given by
-- weekday or by day of the cycle; until-dates are the first day that no longer counts.

CREATE TABLE service (
  id              TEXT PRIMARY KEY,
  student_id      TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind            TEXT NOT NULL CHECK (
    kind IN ('speech', 'ot', 'pt', 'reading', 'esl', 'gifted', 'counseling', 'other')
  ),
  label           TEXT,
  provider        TEXT,
  location        TEXT,
  start_time      TEXT NOT NULL CHECK (start_time GLOB '[0-2][0-9]:[0-5][0-9]'),
  end_time        TEXT NOT NULL CHECK (end_time GLOB '[0-2][0-9]:[0-5][0-9]'),
  effective_from  TEXT NOT NULL,
  effective_until TEXT,
  recurrence      TEXT NOT NULL CHECK (recurrence IN ('weekly', 'cycle')),
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  voided_at       TEXT,
  void_reason     TEXT,
  CHECK (kind <> 'other' OR (label IS NOT NULL AND length(trim(label)) > 0)),
  CHECK (start_time < end_time),
  CHECK (effective_until IS NULL OR effective_from < effective_until),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_service_student ON service (student_id, effective_from);
CREATE INDEX idx_service_year ON service (year_id, recurrence);

CREATE TABLE service_group (
  id              TEXT PRIMARY KEY,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name            TEXT NOT NULL,
  kind            TEXT NOT NULL CHECK (
    kind IN ('speech', 'ot', 'pt', 'reading', 'esl', 'gifted', 'counseling', 'other')
  ),
  label           TEXT,
  provider        TEXT,
  location        TEXT,
  start_time      TEXT NOT NULL CHECK (start_time GLOB '[0-2][0-9]:[0-5][0-9]'),
  end_time        TEXT NOT NULL CHECK (end_time GLOB '[0-2][0-9]:[0-5][0-9]'),
  effective_from  TEXT NOT NULL,
  effective_until TEXT,
  recurrence      TEXT NOT NULL CHECK (recurrence IN ('weekly', 'cycle')),
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  voided_at       TEXT,
  void_reason     TEXT,
  CHECK (kind <> 'other' OR (label IS NOT NULL AND length(trim(label)) > 0)),
  CHECK (start_time < end_time),
  CHECK (effective_until IS NULL OR effective_from < effective_until),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_service_group_year ON service_group (year_id);

CREATE TABLE service_group_member (
  id         TEXT PRIMARY KEY,
  group_id   TEXT NOT NULL REFERENCES service_group (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  from_date  TEXT NOT NULL,
  until_date TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (until_date IS NULL OR from_date < until_date)
) STRICT;
CREATE UNIQUE INDEX idx_service_group_member_unique ON service_group_member (group_id, student_id, from_date);
CREATE INDEX idx_service_group_member_student ON service_group_member (student_id);

-- 0 is Sunday.
CREATE TABLE service_weekday (
  id         TEXT PRIMARY KEY,
  service_id TEXT REFERENCES service (id) ON DELETE CASCADE,
  group_id   TEXT REFERENCES service_group (id) ON DELETE CASCADE,
  weekday    INTEGER NOT NULL CHECK (weekday BETWEEN 0 AND 6),
  CHECK ((service_id IS NULL) <> (group_id IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_service_weekday_unique ON service_weekday (service_id, weekday) WHERE service_id IS NOT NULL;
CREATE UNIQUE INDEX idx_group_weekday_unique ON service_weekday (group_id, weekday) WHERE group_id IS NOT NULL;

-- A day of the cycle that a session runs on cannot simply go: the sessions have to be settled first.
CREATE TABLE service_cycle_day (
  id           TEXT PRIMARY KEY,
  service_id   TEXT REFERENCES service (id) ON DELETE CASCADE,
  group_id     TEXT REFERENCES service_group (id) ON DELETE CASCADE,
  cycle_day_id TEXT NOT NULL REFERENCES cycle_day (id),
  CHECK ((service_id IS NULL) <> (group_id IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_service_cycle_unique ON service_cycle_day (service_id, cycle_day_id)
  WHERE service_id IS NOT NULL;
CREATE UNIQUE INDEX idx_group_cycle_unique ON service_cycle_day (group_id, cycle_day_id) WHERE group_id IS NOT NULL;
CREATE INDEX idx_service_cycle_day ON service_cycle_day (cycle_day_id);

-- What differs from the plan: a session cancelled or moved, a stretch of days without any, or every other week.
-- parity 0 keeps the week of anchor_date, 1 the week after.
CREATE TABLE service_exception (
  id          TEXT PRIMARY KEY,
  service_id  TEXT REFERENCES service (id) ON DELETE CASCADE,
  group_id    TEXT REFERENCES service_group (id) ON DELETE CASCADE,
  kind        TEXT NOT NULL CHECK (kind IN ('pause', 'cancel', 'move', 'alternate')),
  on_date     TEXT,
  new_date    TEXT,
  new_start   TEXT CHECK (new_start GLOB '[0-2][0-9]:[0-5][0-9]'),
  new_end     TEXT CHECK (new_end GLOB '[0-2][0-9]:[0-5][0-9]'),
  from_date   TEXT,
  until_date  TEXT,
  anchor_date TEXT,
  parity      INTEGER CHECK (parity IN (0, 1)),
  note        TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  CHECK ((service_id IS NULL) <> (group_id IS NULL)),
  CHECK (new_start IS NULL OR new_end IS NULL OR new_start < new_end),
  CHECK (
    kind <> 'cancel'
    OR (on_date IS NOT NULL AND new_date IS NULL AND from_date IS NULL AND anchor_date IS NULL)
  ),
  CHECK (
    kind <> 'move'
    OR (
      on_date IS NOT NULL AND (new_date IS NOT NULL OR new_start IS NOT NULL)
      AND from_date IS NULL AND anchor_date IS NULL
    )
  ),
  CHECK (
    kind <> 'pause'
    OR (
      from_date IS NOT NULL AND until_date IS NOT NULL AND from_date < until_date
      AND on_date IS NULL AND anchor_date IS NULL
    )
  ),
  CHECK (
    kind <> 'alternate'
    OR (anchor_date IS NOT NULL AND parity IS NOT NULL AND on_date IS NULL AND from_date IS NULL)
  )
) STRICT;
CREATE INDEX idx_service_exception_service ON service_exception (service_id, kind);
CREATE INDEX idx_service_exception_group ON service_exception (group_id, kind);
CREATE UNIQUE INDEX idx_exception_service_date ON service_exception (service_id, kind, on_date)
  WHERE service_id IS NOT NULL AND on_date IS NOT NULL;
CREATE UNIQUE INDEX idx_exception_group_date ON service_exception (group_id, kind, on_date)
  WHERE group_id IS NOT NULL AND on_date IS NOT NULL;
CREATE UNIQUE INDEX idx_exception_service_alternate ON service_exception (service_id) WHERE kind = 'alternate';
CREATE UNIQUE INDEX idx_exception_group_alternate ON service_exception (group_id) WHERE kind = 'alternate';
