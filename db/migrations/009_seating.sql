-- Rooms, their seats, and who sat where. Columns count from the left, rows from the front of the room.

CREATE TABLE seating_layout (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  grid_cols  INTEGER NOT NULL DEFAULT 16 CHECK (grid_cols BETWEEN 4 AND 64),
  grid_rows  INTEGER NOT NULL DEFAULT 12 CHECK (grid_rows BETWEEN 4 AND 64),
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_seating_layout_name ON seating_layout (section_id, name);
CREATE INDEX idx_seating_layout_section ON seating_layout (section_id, active);

-- Turning an item changes how it is drawn, never where its seats are.
CREATE TABLE layout_item (
  id         TEXT PRIMARY KEY,
  layout_id  TEXT NOT NULL REFERENCES seating_layout (id) ON DELETE CASCADE,
  kind       TEXT NOT NULL CHECK (
    kind IN ('desk', 'pair', 'table', 'teacher-desk', 'door', 'rug', 'whiteboard', 'other')
  ),
  label      TEXT,
  col        INTEGER NOT NULL CHECK (col >= 0),
  row        INTEGER NOT NULL CHECK (row >= 0),
  width      INTEGER NOT NULL DEFAULT 1 CHECK (width BETWEEN 1 AND 64),
  height     INTEGER NOT NULL DEFAULT 1 CHECK (height BETWEEN 1 AND 64),
  rotation   INTEGER NOT NULL DEFAULT 0 CHECK (rotation IN (0, 90, 180, 270)),
  sort       INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX idx_layout_item_layout ON layout_item (layout_id, sort);

CREATE TABLE seat (
  id         TEXT PRIMARY KEY,
  layout_id  TEXT NOT NULL REFERENCES seating_layout (id) ON DELETE CASCADE,
  item_id    TEXT NOT NULL REFERENCES layout_item (id) ON DELETE CASCADE,
  seat_index INTEGER NOT NULL CHECK (seat_index >= 0),
  col        INTEGER NOT NULL CHECK (col >= 0),
  row        INTEGER NOT NULL CHECK (row >= 0),
  label      TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_seat_item ON seat (item_id, seat_index);
CREATE INDEX idx_seat_layout ON seat (layout_id, row, col);

CREATE TABLE seat_need (
  id         TEXT PRIMARY KEY,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  kind       TEXT NOT NULL CHECK (kind IN ('needs-front', 'needs-aisle', 'needs-door')),
  note       TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_seat_need_unique ON seat_need (student_id, section_id, kind);
CREATE INDEX idx_seat_need_section ON seat_need (section_id, kind);

-- A chart without applied_at is a draft. until_date is its last day in force, open while it is current.
CREATE TABLE seating_chart (
  id         TEXT PRIMARY KEY,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  layout_id  TEXT NOT NULL REFERENCES seating_layout (id) ON DELETE CASCADE,
  name       TEXT,
  from_date  TEXT NOT NULL,
  until_date TEXT,
  applied_at TEXT,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL,
  CHECK (until_date IS NULL OR from_date <= until_date)
) STRICT;
CREATE INDEX idx_seating_chart_from ON seating_chart (section_id, from_date DESC);
CREATE INDEX idx_seating_chart_until ON seating_chart (section_id, until_date);

CREATE TABLE seat_assignment (
  id         TEXT PRIMARY KEY,
  chart_id   TEXT NOT NULL REFERENCES seating_chart (id) ON DELETE CASCADE,
  seat_id    TEXT NOT NULL REFERENCES seat (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  pinned     INTEGER NOT NULL DEFAULT 0 CHECK (pinned IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_seat_assignment_seat ON seat_assignment (chart_id, seat_id);
CREATE UNIQUE INDEX idx_seat_assignment_student ON seat_assignment (chart_id, student_id);
CREATE INDEX idx_seat_assignment_history ON seat_assignment (student_id, chart_id);

-- A rule the teacher chose to break on one chart: between two children, or about one child alone.
CREATE TABLE seating_override (
  id              TEXT PRIMARY KEY,
  chart_id        TEXT NOT NULL REFERENCES seating_chart (id) ON DELETE CASCADE,
  kind            TEXT NOT NULL CHECK (
    kind IN ('keep-apart', 'keep-together', 'needs-front', 'needs-aisle', 'needs-door')
  ),
  student_a       TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  student_b       TEXT REFERENCES student (id) ON DELETE CASCADE,
  acknowledged_at TEXT NOT NULL,
  note            TEXT,
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  CHECK (student_b IS NULL OR student_a <> student_b)
) STRICT;
CREATE UNIQUE INDEX idx_seating_override_pair ON seating_override (chart_id, kind, student_a, student_b)
  WHERE student_b IS NOT NULL;
CREATE UNIQUE INDEX idx_seating_override_unary ON seating_override (chart_id, kind, student_a)
  WHERE student_b IS NULL;
CREATE INDEX idx_seating_override_chart ON seating_override (chart_id);
