-- Lost time can also be entered afterwards, and an entry can be taken back.

ALTER TABLE interruption ADD COLUMN source TEXT NOT NULL DEFAULT 'live' CHECK (source IN ('live', 'entered'));
ALTER TABLE interruption ADD COLUMN voided_at TEXT;
ALTER TABLE interruption ADD COLUMN void_reason TEXT CHECK ((voided_at IS NULL) = (void_reason IS NULL));
CREATE INDEX idx_interruption_report ON interruption (year_id, voided_at, started_at);
