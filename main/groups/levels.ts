/*
 * Stores the level tag a child has in one subject of one class, and reads these tags back. A
 * change goes through one function that sets, replaces or removes a tag, after a check that the
 * year of the class is open. Reads come as a list, as a map by student id that can serve as
 * `levels` in a `GroupRequest`, or as the subjects that have a tag at all. The database is the
 * only state, and each call gets it as an argument.
 */
import { randomUUID } from 'node:crypto';
import { LEVELS, type Level } from '#shared/groups/kinds';
import type { LevelTag, TaggedSubject } from '#shared/groups/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { resolveCanonical } from '../roster';
import { GroupsError } from './error';

/** Level tags. Each one is for one subject of one class: a child has no general level. */

export function listLevelTags(db: Db, sectionId: string, subjectId: string): LevelTag[] {
  return sql<LevelTag>(
    db,
    `SELECT student_id AS studentId, subject_id AS subjectId, level FROM student_level_tag
     WHERE section_id = ? AND subject_id = ?`,
  ).all(sectionId, subjectId);
}

export function levelMap(db: Db, sectionId: string, subjectId: string): Map<string, Level> {
  return new Map(listLevelTags(db, sectionId, subjectId).map(({ studentId, level }) => [studentId, level]));
}

interface LevelChange {
  studentId: string;
  sectionId: string;
  subjectId: string;
  /** Null removes the tag. */
  level: Level | null;
}

export function setLevelTag(db: Db, { level, ...of }: LevelChange): void {
  assertClassYearOpen(db, of.sectionId);
  // Both statements below use the id from `resolveCanonical`, so a tag is set and removed under
  // the same student id.
  const tag = { ...of, studentId: resolveCanonical(db, of.studentId) };
  // This comes before the check against `LEVELS`, which would otherwise reject null. Removing a
  // tag that does not exist deletes no row and is no error.
  if (level === null) {
    sql(
      db,
      `DELETE FROM student_level_tag
       WHERE student_id = :studentId AND section_id = :sectionId AND subject_id = :subjectId`,
    ).run(tag);
    return;
  }
  if (!LEVELS.includes(level)) throw new GroupsError('A level tag is 1, 2 or 3.');
  // The conflict clause needs a unique index on student, class and subject. A second tag for the
  // same three keeps the `id` and `created_at` of the first row, and only `level` and `updated_at`
  // change.
  sql(
    db,
    `INSERT INTO student_level_tag (id, student_id, section_id, subject_id, level, created_at, updated_at)
     VALUES (:id, :studentId, :sectionId, :subjectId, :level, :now, :now)
     ON CONFLICT (student_id, section_id, subject_id)
       DO UPDATE SET level = excluded.level, updated_at = excluded.updated_at`,
  ).run({ ...tag, level, id: randomUUID(), now: nowIso() });
}

/** Returns the subjects that have level tags. Groups with balanced levels can only be made for one of these. */
export function subjectsWithLevelTags(db: Db, sectionId: string): TaggedSubject[] {
  // `EXISTS` returns a subject once, however many children are tagged in it. A plain join would
  // repeat it for each tag.
  return sql<TaggedSubject>(
    db,
    `SELECT id, name FROM subject
     WHERE section_id = :sectionId
       AND EXISTS (SELECT 1 FROM student_level_tag WHERE subject_id = subject.id AND section_id = :sectionId)
     ORDER BY sort, name`,
  ).all({ sectionId });
}
