-- Permission forms and who still owes one.

CREATE TABLE form (
  id              TEXT PRIMARY KEY,
  year_id         TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  title           TEXT NOT NULL CHECK (length(trim(title)) > 0),
  sent_date       TEXT NOT NULL,
  due_date        TEXT NOT NULL,
  needs_signature INTEGER NOT NULL DEFAULT 0 CHECK (needs_signature IN (0, 1)),
  collects_money  INTEGER NOT NULL DEFAULT 0 CHECK (collects_money IN (0, 1)),
  amount_cents    INTEGER CHECK (amount_cents >= 0),
  note            TEXT,
  created_at      TEXT NOT NULL,
  updated_at      TEXT NOT NULL,
  voided_at       TEXT,
  void_reason     TEXT,
  CHECK (sent_date <= due_date),
  CHECK ((collects_money = 1) = (amount_cents IS NOT NULL)),
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_form_year ON form (year_id, due_date);

CREATE TABLE form_section (
  id         TEXT PRIMARY KEY,
  form_id    TEXT NOT NULL REFERENCES form (id) ON DELETE CASCADE,
  section_id TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  created_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_form_section_unique ON form_section (form_id, section_id);
CREATE INDEX idx_form_section_section ON form_section (section_id);

-- A child without a row still owes the form.
CREATE TABLE form_status (
  id         TEXT PRIMARY KEY,
  form_id    TEXT NOT NULL REFERENCES form (id) ON DELETE CASCADE,
  student_id TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  status     TEXT NOT NULL CHECK (status IN ('outstanding', 'returned', 'excused', 'n/a')),
  changed_at TEXT NOT NULL,
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_form_status_unique ON form_status (form_id, student_id);
CREATE INDEX idx_form_status_student ON form_status (student_id, status);
