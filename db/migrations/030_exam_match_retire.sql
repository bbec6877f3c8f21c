-- A wrong match can be retired. It stays on record and recognises nobody; a new one may stand beside it.

ALTER TABLE exam_student_link ADD COLUMN file_name TEXT CHECK (length(file_name) BETWEEN 1 AND 200);
ALTER TABLE exam_student_link ADD COLUMN voided_at TEXT;
ALTER TABLE exam_student_link ADD COLUMN void_reason TEXT CHECK (
  (voided_at IS NULL) = (void_reason IS NULL)
  AND (void_reason IS NULL OR length(trim(void_reason)) BETWEEN 1 AND 500)
);
DROP INDEX idx_exam_student_link;
CREATE UNIQUE INDEX idx_exam_student_link ON exam_student_link (exam_class_id, exam_student_id)
  WHERE voided_at IS NULL;

-- The names the newest file gave, shown in the list of remembered matches and never used to decide anything.
ALTER TABLE exam_class_newest ADD COLUMN name TEXT CHECK (length(name) BETWEEN 1 AND 200);
ALTER TABLE exam_class_newest ADD COLUMN term TEXT CHECK (length(term) <= 200);
