-- The folder for a substitute teacher.

CREATE TABLE sub_procedure (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  year_id    TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  kind       TEXT NOT NULL CHECK (
    kind IN ('arrival', 'dismissal', 'bathroom', 'tech', 'drills', 'helpers', 'other')
  ),
  title      TEXT NOT NULL,
  body       TEXT NOT NULL,
  sort       INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE INDEX idx_sub_procedure_section ON sub_procedure (section_id, sort);

CREATE TABLE sub_plan (
  id          TEXT PRIMARY KEY,
  section_id  TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  target_date TEXT NOT NULL,
  body        TEXT NOT NULL,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_sub_plan_unique ON sub_plan (section_id, target_date);

-- A page without a row is part of the packet.
CREATE TABLE sub_packet_pref (
  id         TEXT PRIMARY KEY,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  page       TEXT NOT NULL,
  included   INTEGER NOT NULL DEFAULT 1 CHECK (included IN (0, 1)),
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_sub_packet_pref_unique ON sub_packet_pref (section_id, page);

-- That an emergency kit was printed, never what stood on it. printed_at carries milliseconds.
CREATE TABLE emergency_kit_print (
  id                   TEXT PRIMARY KEY,
  section_id           TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  year_id              TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  target_date          TEXT NOT NULL,
  printed_at           TEXT NOT NULL,
  attendance_finalized INTEGER NOT NULL DEFAULT 0 CHECK (attendance_finalized IN (0, 1)),
  created_at           TEXT NOT NULL
) STRICT;
CREATE INDEX idx_emergency_kit_print_section ON emergency_kit_print (section_id, printed_at DESC);
