-- One row per child and day, the times a child was out of the room, and every correction made since.

CREATE TABLE attendance_day (
  id              TEXT PRIMARY KEY,
  student_id      TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id      TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  day_date        TEXT NOT NULL,
  taken           INTEGER NOT NULL DEFAULT 0 CHECK (taken IN (0, 1)),
  taken_at        TEXT,
  status          TEXT NOT NULL DEFAULT 'present' CHECK (status IN ('present', 'absent')),
  absence_reason  TEXT CHECK (
    absence_reason IN (
      'unverified', 'illness', 'medical', 'family', 'vacation', 'school-business', 'suspension', 'other'
    )
  ),
  absence_excused INTEGER CHECK (absence_excused IN (0, 1)),
  absence_note    TEXT,
  tardy_arrival   TEXT,
  tardy_reason    TEXT CHECK (
    tardy_reason IN (
      'unverified', 'illness', 'medical', 'family', 'vacation', 'school-business', 'suspension', 'other'
    )
  ),
  tardy_excused   INTEGER CHECK (tardy_excused IN (0, 1)),
  tardy_note      TEXT,
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  CHECK (status = 'present' OR (tardy_arrival IS NULL AND tardy_reason IS NULL)),
  CHECK ((absence_reason IS NULL) = (absence_excused IS NULL)),
  CHECK (status = 'absent' OR absence_reason IS NULL),
  CHECK (
    (tardy_arrival IS NULL) = (tardy_reason IS NULL) AND (tardy_reason IS NULL) = (tardy_excused IS NULL)
  ),
  CHECK (taken = 0 OR taken_at IS NOT NULL)
) STRICT;
CREATE UNIQUE INDEX idx_attendance_day_unique ON attendance_day (student_id, day_date);
CREATE INDEX idx_attendance_day_section ON attendance_day (section_id, day_date);
CREATE INDEX idx_attendance_day_year ON attendance_day (year_id, day_date);
CREATE INDEX idx_attendance_day_taken ON attendance_day (student_id, taken, day_date);

CREATE TABLE attendance_out_interval (
  id            TEXT PRIMARY KEY,
  attendance_id TEXT NOT NULL REFERENCES attendance_day (id) ON DELETE CASCADE,
  departure     TEXT NOT NULL,
  returned      TEXT,
  reason        TEXT NOT NULL CHECK (
    reason IN (
      'unverified', 'illness', 'medical', 'family', 'vacation', 'school-business', 'suspension', 'other'
    )
  ),
  excused       INTEGER NOT NULL CHECK (excused IN (0, 1)),
  note          TEXT,
  sort          INTEGER NOT NULL DEFAULT 0,
  created_at    TEXT NOT NULL,
  updated_at    TEXT NOT NULL,
  CHECK (returned IS NULL OR departure <= returned)
) STRICT;
CREATE INDEX idx_attendance_out_day ON attendance_out_interval (attendance_id, sort);

CREATE TABLE attendance_revision (
  id            TEXT PRIMARY KEY,
  attendance_id TEXT NOT NULL REFERENCES attendance_day (id) ON DELETE CASCADE,
  before_json   TEXT NOT NULL,
  after_json    TEXT NOT NULL,
  changed_at    TEXT NOT NULL,
  note          TEXT
) STRICT;
CREATE INDEX idx_attendance_revision_day ON attendance_revision (attendance_id, changed_at DESC);
