import type { SchoolYear } from '#shared/year/replies';
import { FIELD } from '../common/focus';
import type { FormRefusal } from '../common/missing-fields';

interface RosterState {
  year: SchoolYear | null | undefined;
  /** Whether a class is chosen. If the year has classes, one always is. */
  hasClass: boolean;
  studentCount: number;
  firstName: string;
}

/** Returns for each control of the class list why it cannot be used yet, or null. */
export function rosterRefusals({ year, hasClass, studentCount, firstName }: RosterState): {
  importing: string | null;
  adding: FormRefusal | null;
  merging: string | null;
} {
  if (!year || !hasClass) {
    const sentence = year
      ? 'Add a class before adding students; there is nowhere to put them yet. You add one on the Year & classes screen.'
      : 'Add a school year and a class before adding students; there is nowhere to put them yet. Both are on the Year & classes screen.';
    return { importing: sentence, adding: { sentence }, merging: sentence };
  }
  const count = studentCount === 0 ? 'no students yet' : 'one student';
  return {
    importing: null,
    adding:
      firstName.trim() === ''
        ? { sentence: 'Type a first name and this will add them.', focus: FIELD.studentFirstName }
        : null,
    merging:
      studentCount < 2
        ? `Merging joins two records for the same child. This class has ${count}, so there is no second record to join to.`
        : null,
  };
}
