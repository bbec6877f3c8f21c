-- Insight cards are worked out each time. Kept are only which ones were seen, and what the teacher said to them.

CREATE TABLE insight_occurrence (
  id             TEXT PRIMARY KEY,
  occurrence_key TEXT NOT NULL,
  detector       TEXT NOT NULL CHECK (
    detector IN ('grade-slide', 'missing-work', 'attendance', 'contact', 'behavior')
  ),
  student_id     TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  year_id        TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id     TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  subject_id     TEXT REFERENCES subject (id) ON DELETE CASCADE,
  severity       TEXT NOT NULL CHECK (severity IN ('high', 'medium', 'low')),
  window_from    TEXT NOT NULL,
  window_to      TEXT NOT NULL,
  first_seen_on  TEXT NOT NULL,
  last_seen_on   TEXT NOT NULL,
  created_at     TEXT NOT NULL,
  updated_at     TEXT NOT NULL,
  CHECK (window_from <= window_to),
  CHECK (first_seen_on <= last_seen_on)
) STRICT;
CREATE UNIQUE INDEX idx_insight_occurrence_key ON insight_occurrence (occurrence_key);
CREATE INDEX idx_insight_occurrence_section ON insight_occurrence (section_id, last_seen_on DESC);
CREATE INDEX idx_insight_occurrence_student ON insight_occurrence (student_id, last_seen_on DESC);

-- Bringing a card back deletes its row: one that merely looked removed would go on hiding the card.
CREATE TABLE insight_dismissal (
  id             TEXT PRIMARY KEY,
  occurrence_key TEXT NOT NULL,
  student_id     TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  kind           TEXT NOT NULL CHECK (kind IN ('dismissed', 'snoozed')),
  reason         TEXT,
  snooze_until   TEXT,
  created_at     TEXT NOT NULL,
  CHECK ((kind = 'snoozed') = (snooze_until IS NOT NULL))
) STRICT;
CREATE UNIQUE INDEX idx_insight_dismissal_key ON insight_dismissal (occurrence_key);
CREATE INDEX idx_insight_dismissal_student ON insight_dismissal (student_id);
