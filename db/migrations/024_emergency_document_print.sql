-- Prints of the emergency sheet and roster. document_print has taken this table's place.

CREATE TABLE emergency_document_print (
  id              TEXT PRIMARY KEY,
  template_id     TEXT NOT NULL CHECK (template_id IN ('emergency-sheet', 'emergency-roster')),
  scope_kind      TEXT NOT NULL CHECK (scope_kind IN ('student', 'section')),
  scope_id        TEXT NOT NULL,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  as_of           TEXT NOT NULL,
  printed_at      TEXT NOT NULL,
  watch_signature TEXT,
  created_at      TEXT NOT NULL
) STRICT;
CREATE INDEX idx_emergency_document_print_scope ON emergency_document_print (scope_kind, scope_id, printed_at DESC);
