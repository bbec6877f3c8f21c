-- A finished item no longer holds its source key: the same thing can come round again.

DROP INDEX idx_todo_source_key;
CREATE UNIQUE INDEX idx_todo_source_key ON todo (source_key)
  WHERE source_key IS NOT NULL AND voided_at IS NULL AND done_at IS NULL;
