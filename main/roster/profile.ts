import type { StudentProfile } from '#shared/roster/replies';
import type { Db } from '../db/sql';
import { APPROXIMATE_TALLY_LABEL, hasDuplicateEraRecords } from './aliases';
import { studentSections } from './enrollment';
import { RosterError } from './error';
import { healthBanner, listHealthFlags } from './health';
import { displayNamesInYear } from './names';
import { listNotes } from './notes';
import { getStudent } from './records';

/** If the given record was merged into another one, returns the profile of the surviving record. */
export function studentProfile(db: Db, studentId: string, yearId?: string): StudentProfile {
  const student = getStudent(db, studentId);
  if (!student) throw new RosterError('That student no longer exists.');
  const duplicateEra = hasDuplicateEraRecords(db, student.id);
  return {
    student,
    name: displayNamesInYear(db, yearId ?? '', [student.id])(student.id),
    healthBanner: healthBanner(db, student.id),
    healthFlags: listHealthFlags(db, student.id),
    sections: studentSections(db, student.id),
    notes: listNotes(db, student.id, yearId),
    duplicateEra,
    approximateTallyLabel: duplicateEra ? APPROXIMATE_TALLY_LABEL : null,
  };
}
