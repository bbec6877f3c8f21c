-- What the import of exam results remembers. The ids come from the results file and are only ever compared.

-- Which class an exam class is, said once per school year.
CREATE TABLE exam_class_link (
  id            TEXT PRIMARY KEY,
  exam_class_id TEXT NOT NULL CHECK (
    length(exam_class_id) BETWEEN 1 AND 64 AND exam_class_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  year_id       TEXT NOT NULL REFERENCES school_year (id) ON DELETE CASCADE,
  section_id    TEXT NOT NULL REFERENCES section (id) ON DELETE CASCADE,
  created_at    TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_exam_class_link ON exam_class_link (exam_class_id, year_id);

-- Which child an exam student is. The teacher says so; a name never decides it.
CREATE TABLE exam_student_link (
  id              TEXT PRIMARY KEY,
  exam_class_id   TEXT NOT NULL CHECK (
    length(exam_class_id) BETWEEN 1 AND 64 AND exam_class_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  exam_student_id TEXT NOT NULL CHECK (
    length(exam_student_id) BETWEEN 1 AND 64 AND exam_student_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  student_id      TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  created_at      TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_exam_student_link ON exam_student_link (exam_class_id, exam_student_id);
CREATE INDEX idx_exam_student_link_student ON exam_student_link (student_id);

-- Which assignment an exam became. It outlives the assignment's removal, so that a removed exam stays removed.
CREATE TABLE exam_assignment_link (
  id                       TEXT PRIMARY KEY,
  exam_id                  TEXT NOT NULL CHECK (
    length(exam_id) BETWEEN 1 AND 64 AND exam_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  exam_class_id            TEXT NOT NULL CHECK (
    length(exam_class_id) BETWEEN 1 AND 64 AND exam_class_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  assignment_id            TEXT NOT NULL REFERENCES assignment (id) ON DELETE CASCADE,
  imported_title           TEXT NOT NULL CHECK (length(trim(imported_title)) > 0),
  imported_points_possible INTEGER NOT NULL CHECK (imported_points_possible >= 0),
  created_at               TEXT NOT NULL,
  updated_at               TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_exam_assignment_link_exam ON exam_assignment_link (exam_id);
CREATE UNIQUE INDEX idx_exam_assignment_link_assignment ON exam_assignment_link (assignment_id);

-- The points the import last wrote into a cell. A cell that holds something else was changed by hand.
CREATE TABLE exam_score_import (
  id            TEXT PRIMARY KEY,
  assignment_id TEXT NOT NULL REFERENCES assignment (id) ON DELETE CASCADE,
  student_id    TEXT NOT NULL REFERENCES student (id) ON DELETE CASCADE,
  earned        INTEGER NOT NULL CHECK (earned >= 0),
  imported_at   TEXT NOT NULL
) STRICT;
CREATE UNIQUE INDEX idx_exam_score_import ON exam_score_import (assignment_id, student_id);
CREATE INDEX idx_exam_score_import_student ON exam_score_import (student_id);

-- When the newest file of an exam class was made, in UTC as the file says it.
CREATE TABLE exam_class_newest (
  exam_class_id TEXT PRIMARY KEY CHECK (
    length(exam_class_id) BETWEEN 1 AND 64 AND exam_class_id NOT GLOB '*[^A-Za-z0-9-]*'
  ),
  made_at       TEXT NOT NULL,
  updated_at    TEXT NOT NULL
) STRICT;
