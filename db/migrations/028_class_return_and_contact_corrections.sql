-- A removed class can come back, a contact can be corrected, and a file can be destroyed for good.

ALTER TABLE section ADD COLUMN restored_at TEXT;
ALTER TABLE section ADD COLUMN restore_reason TEXT;

CREATE TABLE contact_entry_edit (
  id               TEXT PRIMARY KEY,
  entry_id         TEXT NOT NULL REFERENCES contact_entry (id) ON DELETE CASCADE,
  previous_summary TEXT,
  previous_outcome TEXT,
  reason           TEXT,
  edited_at        TEXT NOT NULL
) STRICT;
CREATE INDEX idx_contact_entry_edit_entry ON contact_entry_edit (entry_id, edited_at);

-- A removed file stays on disk until it is destroyed; after that its name is known only from here.
ALTER TABLE blob ADD COLUMN destroyed_at TEXT;
ALTER TABLE blob ADD COLUMN destroy_reason TEXT;
ALTER TABLE attachment ADD COLUMN destroyed_at TEXT;
ALTER TABLE attachment ADD COLUMN destroy_reason TEXT;
ALTER TABLE attachment ADD COLUMN destroyed_name TEXT;
