-- Freezes every column of the written behavior texts, not only the wording. A merge of two student records may
-- still move an involvement note to the survivor and number it on.

DROP TRIGGER trg_behavior_text_no_update;
CREATE TRIGGER trg_behavior_text_no_update
BEFORE UPDATE ON behavior_text
FOR EACH ROW
BEGIN
  SELECT RAISE(ABORT, 'behavior text is append-only — add a new version instead of editing');
END;

-- IS NOT, because a comparison with NULL would let the change through.
DROP TRIGGER trg_involvement_text_no_update;
CREATE TRIGGER trg_involvement_text_no_update
BEFORE UPDATE ON behavior_involvement_text
FOR EACH ROW
WHEN NEW.id IS NOT OLD.id
  OR NEW.entry_id IS NOT OLD.entry_id
  OR NEW.body IS NOT OLD.body
  OR NEW.unresolved IS NOT OLD.unresolved
  OR NEW.created_at IS NOT OLD.created_at
BEGIN
  SELECT RAISE(ABORT, 'involvement notes are append-only — add a new version instead of editing');
END;
