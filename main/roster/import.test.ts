import { beforeEach, expect, test } from 'vitest';
import { buildCandidates, committableCandidates, parseCsv, suggestMapping } from '#shared/roster/csv-import';
import type { Db } from '../db/sql';
import { type Classroom, classroom, testDatabase } from '../db/testing';
import { closeYear } from '../db/year';
import { classRoll } from './class-list';
import { commitImport, existingStudents, type RosterImport } from './import';
import { voidStudent } from './removal';

let db: Db;
let room: Classroom;
beforeEach(() => {
  db = testDatabase();
  room = classroom(db);
});

const SCHOOL_LIST =
  'Last Name;First Name;Birth Date;Student ID\r\nvan der Berg;José;14/3/2015;7\r\n李;娜;;8\r\n';

function candidates(text: string) {
  const parsed = parseCsv(text);
  const mapping = suggestMapping(parsed.header);
  return buildCandidates({ parsed, mapping, existing: existingStudents(db), splitSingleNameColumn: true });
}
const list = (rows: RosterImport['candidates']): RosterImport => ({
  yearId: room.yearId,
  sectionId: room.sectionId,
  sourceKind: 'csv',
  candidates: rows,
  totalRows: rows.length,
  joinDate: '2026-10-05',
});

test('a list lands whole, and the same list again adds nobody', () => {
  const { batchId, created } = commitImport(db, list(candidates(SCHOOL_LIST)));
  expect(created).toHaveLength(2);
  expect(classRoll(db, room.sectionId).at(-2)).toMatchObject({
    last_name: 'van der Berg',
    first_name: 'José',
  });
  expect(db.prepare('SELECT created_count FROM import_batch WHERE id = ?').pluck().get(batchId)).toBe(2);
  expect(committableCandidates(candidates(SCHOOL_LIST))).toEqual([]);

  for (const id of created) voidStudent(db, id, 'moved');
  const labels = candidates(SCHOOL_LIST).map(({ duplicateOf }) => duplicateOf.map(({ label }) => label));
  expect(labels).toEqual([
    [
      'José van der Berg already has student ID 7, but was removed: bring them back from “Former students” on the Roster screen',
    ],
    [expect.stringContaining('Former students')],
  ]);
});

test.each([
  [{ first_name: ' ' }, 'Line 3: A student needs at least a first name.'],
  [{ first_name: 'Mia', gender: 7 }, 'Line 3: Gender has to be text.'],
  [
    { first_name: 'x'.repeat(121) },
    'Line 3: Legal first name is too long. It can have up to 120 characters.',
  ],
  [{ first_name: 'Mia', errors: ['This row has no name.'] }, '1 row(s) still have problems.'],
])('one bad row stops the whole list and is named: %o', (row, sentence) => {
  const good = { line: 2, first_name: 'Bo' };
  expect(() => commitImport(db, list([good, { line: 3, ...row } as typeof good]))).toThrow(sentence);
  expect(classRoll(db, room.sectionId)).toHaveLength(4);
  expect(existingStudents(db)).toHaveLength(4);
});

test('a closed year takes no list', () => {
  closeYear(db, room.yearId);
  expect(() => commitImport(db, list([{ first_name: 'Bo' }]))).toThrow('The 2026–27 school year is closed.');
});
