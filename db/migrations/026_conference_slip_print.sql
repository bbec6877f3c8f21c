-- What a printed conference slip told the family, so that a later change can say which slip it contradicts.

CREATE TABLE conference_slip_print (
  id             TEXT PRIMARY KEY,
  appointment_id TEXT NOT NULL REFERENCES conference_appointment (id) ON DELETE CASCADE,
  printed_at     TEXT NOT NULL,
  slot_date      TEXT,
  slot_start     TEXT,
  slot_end       TEXT,
  modality       TEXT,
  location       TEXT,
  recipients     TEXT NOT NULL,
  created_at     TEXT NOT NULL
) STRICT;
CREATE INDEX idx_conference_slip_print_appointment ON conference_slip_print (appointment_id, printed_at DESC);
