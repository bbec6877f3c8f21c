-- Phones, medical contacts and times out of the room are kept when they are removed: the emergency pages watch
-- them, and a row that simply vanished would leave a printed page looking current.

ALTER TABLE adult_phone ADD COLUMN voided_at TEXT;
ALTER TABLE adult_phone ADD COLUMN void_reason TEXT;
CREATE INDEX idx_adult_phone_live ON adult_phone (adult_id, voided_at);

ALTER TABLE medical_contact ADD COLUMN voided_at TEXT;
ALTER TABLE medical_contact ADD COLUMN void_reason TEXT;
CREATE INDEX idx_medical_contact_live ON medical_contact (student_id, voided_at);

ALTER TABLE attendance_out_interval ADD COLUMN voided_at TEXT;
ALTER TABLE attendance_out_interval ADD COLUMN void_reason TEXT;
CREATE INDEX idx_attendance_out_live ON attendance_out_interval (attendance_id, voided_at);

-- How many rows stood behind each part of the kit when it was printed.
ALTER TABLE emergency_kit_print ADD COLUMN watch_signature TEXT;
