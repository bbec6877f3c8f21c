-- The teacher's own administration: to-dos, hours of professional development, and classroom money.

-- source_key names the one thing a generated item came from.
CREATE TABLE todo (
  id          TEXT PRIMARY KEY,
  year_id     TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  title       TEXT NOT NULL CHECK (length(trim(title)) > 0),
  due_date    TEXT NOT NULL,
  priority    INTEGER NOT NULL DEFAULT 0 CHECK (priority IN (0, 1)),
  done_at     TEXT,
  source      TEXT NOT NULL DEFAULT 'manual' CHECK (
    source IN (
      'manual', 'contact', 'conference', 'behavior', 'support', 'form', 'deadline', 'grading-period', 'insight'
    )
  ),
  source_key  TEXT,
  student_id  TEXT REFERENCES student (id) ON DELETE CASCADE,
  section_id  TEXT REFERENCES section (id) ON DELETE CASCADE,
  recurrence  TEXT CHECK (recurrence IN ('weekly', 'monthly')),
  created_at  TEXT NOT NULL,
  updated_at  TEXT NOT NULL,
  voided_at   TEXT,
  void_reason TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL)),
  CHECK ((source = 'manual') = (source_key IS NULL))
) STRICT;
CREATE UNIQUE INDEX idx_todo_source_key ON todo (source_key) WHERE source_key IS NOT NULL AND voided_at IS NULL;
CREATE INDEX idx_todo_due ON todo (year_id, done_at, due_date);
CREATE INDEX idx_todo_student ON todo (student_id, done_at);

CREATE TABLE pd_category (
  id         TEXT PRIMARY KEY,
  name       TEXT NOT NULL CHECK (length(trim(name)) > 0),
  sort       INTEGER NOT NULL DEFAULT 0,
  active     INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1)),
  created_at TEXT NOT NULL,
  updated_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_pd_category_name ON pd_category (name);

-- category is the name as it was when the hours were logged.
CREATE TABLE pd_entry (
  id               TEXT PRIMARY KEY,
  entry_date       TEXT NOT NULL,
  hours_hundredths INTEGER NOT NULL CHECK (hours_hundredths > 0),
  category         TEXT NOT NULL,
  provider         TEXT,
  topic            TEXT,
  note             TEXT,
  attachment_id    TEXT REFERENCES attachment (id) ON DELETE SET NULL,
  created_at       TEXT NOT NULL,
  updated_at       TEXT NOT NULL,
  voided_at        TEXT,
  void_reason      TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_pd_entry_date ON pd_entry (entry_date);

-- Hours that a license asks for between two dates.
CREATE TABLE pd_window (
  id                TEXT PRIMARY KEY,
  label             TEXT NOT NULL CHECK (length(trim(label)) > 0),
  from_date         TEXT NOT NULL,
  to_date           TEXT NOT NULL,
  target_hundredths INTEGER NOT NULL CHECK (target_hundredths > 0),
  created_at        TEXT NOT NULL,
  updated_at        TEXT NOT NULL,
  CHECK (from_date <= to_date)
) STRICT;

CREATE TABLE money_collection (
  id           TEXT PRIMARY KEY,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  name         TEXT NOT NULL CHECK (length(trim(name)) > 0),
  form_id      TEXT REFERENCES form (id) ON DELETE SET NULL,
  due_date     TEXT NOT NULL,
  amount_cents INTEGER NOT NULL CHECK (amount_cents > 0),
  note         TEXT,
  created_at   TEXT NOT NULL,
  updated_at   TEXT NOT NULL,
  voided_at    TEXT,
  void_reason  TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL))
) STRICT;
CREATE INDEX idx_money_collection_year ON money_collection (year_id, due_date);

CREATE TABLE money_collection_section (
  id            TEXT PRIMARY KEY,
  collection_id TEXT NOT NULL REFERENCES money_collection (id) ON DELETE CASCADE,
  section_id    TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  created_at    TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_money_collection_section_unique ON money_collection_section (collection_id, section_id);

-- The ledger. effect_cents is what the entry does to the balance a child owes. The two links between entries
-- take no action on delete: clearing one would be an edit, which the ledger refuses.
CREATE TABLE money_entry (
  id                 TEXT PRIMARY KEY,
  collection_id      TEXT NOT NULL REFERENCES money_collection (id) ON DELETE CASCADE,
  student_id         TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  kind               TEXT NOT NULL CHECK (kind IN ('charge', 'payment', 'adjustment', 'waiver', 'refund')),
  amount_cents       INTEGER NOT NULL,
  effect_cents       INTEGER NOT NULL,
  entry_date         TEXT NOT NULL,
  method             TEXT CHECK (method IN ('cash', 'check', 'online')),
  check_number       TEXT,
  reason             TEXT,
  corrects_entry_id  TEXT REFERENCES money_entry (id),
  refunds_payment_id TEXT REFERENCES money_entry (id),
  created_at         TEXT NOT NULL,
  voided_at          TEXT,
  void_reason        TEXT,
  CHECK ((voided_at IS NULL) = (void_reason IS NULL)),
  CHECK (
    CASE kind
      WHEN 'charge' THEN amount_cents > 0 AND effect_cents = amount_cents
      WHEN 'payment' THEN amount_cents > 0 AND effect_cents = -amount_cents
      WHEN 'adjustment' THEN amount_cents <> 0 AND effect_cents = amount_cents
      WHEN 'waiver' THEN amount_cents > 0 AND effect_cents = -amount_cents
      WHEN 'refund' THEN amount_cents > 0 AND effect_cents = amount_cents
    END
  ),
  CHECK ((method IS NOT NULL) = (kind = 'payment')),
  CHECK (check_number IS NULL OR method IS 'check'),
  CHECK (
    kind NOT IN ('adjustment', 'waiver', 'refund') OR (reason IS NOT NULL AND length(trim(reason)) > 0)
  ),
  CHECK ((refunds_payment_id IS NOT NULL) = (kind = 'refund')),
  CHECK (corrects_entry_id IS NULL OR kind = 'adjustment')
) STRICT;
CREATE INDEX idx_money_entry_collection ON money_entry (collection_id, student_id);
CREATE INDEX idx_money_entry_student ON money_entry (student_id);
CREATE INDEX idx_money_entry_refunds ON money_entry (refunds_payment_id) WHERE refunds_payment_id IS NOT NULL;

-- Only a merge of two student records (student_id) and a removal (the void columns) may change an entry.
CREATE TRIGGER trg_money_entry_no_update
BEFORE UPDATE ON money_entry
FOR EACH ROW
WHEN NEW.id IS NOT OLD.id
  OR NEW.collection_id IS NOT OLD.collection_id
  OR NEW.kind IS NOT OLD.kind
  OR NEW.amount_cents IS NOT OLD.amount_cents
  OR NEW.effect_cents IS NOT OLD.effect_cents
  OR NEW.entry_date IS NOT OLD.entry_date
  OR NEW.method IS NOT OLD.method
  OR NEW.check_number IS NOT OLD.check_number
  OR NEW.reason IS NOT OLD.reason
  OR NEW.corrects_entry_id IS NOT OLD.corrects_entry_id
  OR NEW.refunds_payment_id IS NOT OLD.refunds_payment_id
  OR NEW.created_at IS NOT OLD.created_at
BEGIN
  SELECT RAISE(ABORT, 'the money ledger is append-only — record a correction instead of editing');
END;

-- An entry goes only together with its collection.
CREATE TRIGGER trg_money_entry_no_delete
BEFORE DELETE ON money_entry
FOR EACH ROW
WHEN EXISTS (SELECT 1 FROM money_collection WHERE id = OLD.collection_id)
BEGIN
  SELECT RAISE(ABORT, 'money entries are voided with a reason, never deleted');
END;

-- An envelope taken to the office. Its total is kept, so that a reprint shows the same figures.
CREATE TABLE money_deposit (
  id           TEXT PRIMARY KEY,
  year_id      TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  deposited_on TEXT NOT NULL,
  note         TEXT,
  total_cents  INTEGER NOT NULL,
  created_at   TEXT NOT NULL
) STRICT;
CREATE INDEX idx_money_deposit_year ON money_deposit (year_id, deposited_on DESC);

CREATE TABLE money_deposit_item (
  id         TEXT PRIMARY KEY,
  deposit_id TEXT NOT NULL REFERENCES money_deposit (id) ON DELETE CASCADE,
  entry_id   TEXT NOT NULL REFERENCES money_entry (id) ON DELETE CASCADE,
  role       TEXT NOT NULL CHECK (role IN ('payment', 'pre-deposit-refund')),
  net_cents  INTEGER NOT NULL,
  created_at TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_money_deposit_item_entry ON money_deposit_item (entry_id);
CREATE INDEX idx_money_deposit_item_deposit ON money_deposit_item (deposit_id);
