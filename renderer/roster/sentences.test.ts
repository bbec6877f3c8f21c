import { expect, test } from 'vitest';
import type { RemovalCounts } from '../../shared/roster/replies';
import type { SchoolYear } from '../../shared/year/replies';
import { importRefusal, raggedRowsSentence } from './import-sentences';
import { describeRemovalCounts } from './profile/removal-counts';
import { rosterRefusals } from './refusals';

test('the class list says what is missing before children can be added or merged', () => {
  const ready = { year: {} as SchoolYear, hasClass: true, studentCount: 2, firstName: 'Ana' };
  expect(rosterRefusals(ready)).toEqual({ importing: null, adding: null, merging: null });
  expect(rosterRefusals({ ...ready, year: null }).merging).toMatch(/^Add a school year and a class before/);
  expect(rosterRefusals({ ...ready, hasClass: false }).importing).toMatch(/^Add a class before/);
  expect(rosterRefusals({ ...ready, firstName: ' ' }).adding?.focus).toBe('add-first');
  expect(rosterRefusals({ ...ready, studentCount: 1 }).merging).toContain('This class has one student,');
  expect(rosterRefusals({ ...ready, studentCount: 0 }).merging).toContain('has no students yet,');
});

test('a pasted list is refused for the first thing to put right', () => {
  const ragged = [{ line: 4, got: 2, expected: 3 }];
  expect(importRefusal({ raggedRows: ragged, blocked: 2, importable: 5 })).toMatch(/^1 row has a different/);
  expect(importRefusal({ raggedRows: [], blocked: 2, importable: 5 })).toMatch(/^2 rows cannot be added/);
  expect(importRefusal({ raggedRows: [], blocked: 0, importable: 0 })).toMatch(
    /^Nothing here would be added/,
  );
  expect(importRefusal({ raggedRows: [], blocked: 0, importable: 1 })).toBeNull();
  expect(raggedRowsSentence([...ragged, { line: 9, got: 1, expected: 3 }])).toContain('(lines 4, 9)');
});

test('what stays on a record is counted in words', () => {
  const counts: RemovalCounts = {
    scores: 12,
    averagesChanging: 3,
    attendanceDays: 1,
    behaviorEntries: 1,
    healthFlags: 0,
    notes: 2,
    files: 1,
    removedFilesKept: 2,
    adults: 2,
    designations: 0,
    accommodations: 1,
    familyNotes: 0,
    contactEntries: 5,
  };
  expect(describeRemovalCounts(counts)).toBe(
    '12 scores, 1 attendance day, 1 behavior entry, 0 health flags, 2 notes, 1 file on the list; 2 removed, kept on this computer, 2 adults, 0 designations, 1 accommodation, 0 family notes, 5 contact entries',
  );
});
