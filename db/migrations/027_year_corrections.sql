-- School years and classes can be removed, and only one school year is in progress at a time.
-- pellwick: destructive reviewed F-004

ALTER TABLE school_year ADD COLUMN voided_at TEXT;
ALTER TABLE school_year ADD COLUMN void_reason TEXT;
ALTER TABLE section ADD COLUMN voided_at TEXT;
ALTER TABLE section ADD COLUMN void_reason TEXT;
CREATE INDEX idx_section_live ON section (year_id, voided_at, sort, name);

-- Earlier versions could start a second year that no screen could use or delete. The year with the most classes
-- stays and the empty ones are removed. Where two of them hold classes nobody can choose but the teacher: the
-- unique index below then refuses this whole file, and she is told about both.
UPDATE school_year SET
  voided_at = strftime('%Y-%m-%dT%H:%M:%S', 'now', 'localtime'),
  void_reason = 'Removed by the upgrade to v1.0.1: a second school year was marked active, which no screen could select, give a section to, or delete (F-004). It held no sections.'
WHERE status = 'active'
  AND NOT EXISTS (SELECT 1 FROM section WHERE section.year_id = school_year.id)
  AND id <> (
    SELECT kept.id FROM school_year kept
    WHERE kept.status = 'active'
    ORDER BY (SELECT count(*) FROM section WHERE section.year_id = kept.id) DESC, kept.start_date DESC, kept.rowid
    LIMIT 1
  );

-- The name of a removed year can be used again.
DROP INDEX idx_school_year_label;
CREATE UNIQUE INDEX idx_school_year_label ON school_year (label) WHERE voided_at IS NULL;
CREATE UNIQUE INDEX idx_one_active_school_year ON school_year (status)
  WHERE status = 'active' AND voided_at IS NULL;
CREATE INDEX idx_school_year_live ON school_year (voided_at, start_date);
