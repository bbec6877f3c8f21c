-- The indexes that keep slots unique each hold only some of them, so neither finds all slots of a pattern.

CREATE INDEX idx_dismissal_slot_pattern ON dismissal_slot (pattern_id);
