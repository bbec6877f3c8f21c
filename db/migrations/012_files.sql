-- The file cabinet: what was filed, for whom, and under which words it is found again.

CREATE TABLE attachment (
  id          TEXT PRIMARY KEY,
  blob_id     TEXT NOT NULL REFERENCES blob (id) ON DELETE CASCADE,
  source      TEXT NOT NULL CHECK (source IN ('uploaded', 'generated')),
  template_id TEXT,
  note        TEXT,
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL)),
  CHECK (source = 'uploaded' OR template_id IS NOT NULL)
) STRICT;
CREATE INDEX idx_attachment_blob ON attachment (blob_id);
CREATE INDEX idx_attachment_created ON attachment (created_at DESC);

-- A file is filed under a child, a class or a year. A court order for two siblings has two links.
CREATE TABLE attachment_link (
  id            TEXT PRIMARY KEY,
  attachment_id TEXT NOT NULL REFERENCES attachment (id) ON DELETE CASCADE,
  scope         TEXT NOT NULL CHECK (scope IN ('student', 'section', 'year')),
  student_id    TEXT REFERENCES student (id) ON DELETE CASCADE,
  section_id    TEXT REFERENCES section (id) ON DELETE CASCADE,
  year_id       TEXT REFERENCES school_year (id) ON DELETE CASCADE,
  created_at    TEXT NOT NULL,
  CHECK (
    (scope = 'student') = (student_id IS NOT NULL)
    AND (scope = 'section') = (section_id IS NOT NULL)
    AND (scope = 'year') = (year_id IS NOT NULL)
  )
) STRICT;
CREATE UNIQUE INDEX idx_attachment_link_student ON attachment_link (attachment_id, student_id)
  WHERE student_id IS NOT NULL;
CREATE UNIQUE INDEX idx_attachment_link_section ON attachment_link (attachment_id, section_id)
  WHERE section_id IS NOT NULL;
CREATE UNIQUE INDEX idx_attachment_link_year ON attachment_link (attachment_id, year_id) WHERE year_id IS NOT NULL;
CREATE INDEX idx_attachment_link_target ON attachment_link (student_id, created_at DESC);

CREATE TRIGGER trg_generated_single_student
BEFORE INSERT ON attachment_link
FOR EACH ROW
WHEN NEW.student_id IS NOT NULL
  AND (SELECT source FROM attachment WHERE id = NEW.attachment_id) = 'generated'
  AND EXISTS (
    SELECT 1 FROM attachment_link WHERE attachment_id = NEW.attachment_id AND student_id IS NOT NULL
  )
BEGIN
  SELECT RAISE(ABORT, 'a generated document belongs to exactly one student');
END;

CREATE TABLE attachment_tag (
  id            TEXT PRIMARY KEY,
  attachment_id TEXT NOT NULL REFERENCES attachment (id) ON DELETE CASCADE,
  tag           TEXT NOT NULL CHECK (length(trim(tag)) > 0),
  created_at    TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_attachment_tag_unique ON attachment_tag (attachment_id, tag);
CREATE INDEX idx_attachment_tag_lookup ON attachment_tag (tag);
