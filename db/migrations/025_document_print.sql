-- One row per real print of a document whose contents are watched. printed_at carries milliseconds, so that a
-- change and a reprint within one second are told apart.

CREATE TABLE document_print (
  id              TEXT PRIMARY KEY,
  document        TEXT NOT NULL,
  scope_kind      TEXT NOT NULL CHECK (scope_kind IN ('student', 'section')),
  scope_id        TEXT NOT NULL,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  as_of           TEXT NOT NULL,
  printed_at      TEXT NOT NULL,
  watch_signature TEXT,
  created_at      TEXT NOT NULL
) STRICT;
CREATE INDEX idx_document_print_scope ON document_print (document, scope_kind, scope_id, printed_at DESC);

INSERT INTO document_print
  (id, document, scope_kind, scope_id, year_id, as_of, printed_at, watch_signature, created_at)
SELECT id, template_id, scope_kind, scope_id, year_id, as_of, printed_at, watch_signature, created_at
FROM emergency_document_print
ORDER BY rowid;
