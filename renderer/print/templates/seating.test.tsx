import { expect, it, onTestFinished, vi } from 'vitest';
import { classroom, insertRow, testDatabase } from '../../../main/db/testing';
import { provenDocument } from '../../../main/print/testing/proof';
import { mergeStudents } from '../../../main/roster/merge';
import { updateStudent } from '../../../main/roster/records';
import { createChart } from '../../../main/seating/charts';
import { addItem, createLayout, requireLayout } from '../../../main/seating/layouts';
import { noChartData } from '../../../main/seating/pages';
import { assignSeat } from '../../../main/seating/placing';
import { linesOf } from '../../testing/paper';
import { seatingTemplates } from './seating';

const { 'seating-wall': SeatingWall, 'seating-sub': SeatingSub } = seatingTemplates;

it('shows the room, with a sign for a health alert that was noted before two records were merged', () => {
  const db = testDatabase();
  const { sectionId, yearId, studentIds } = classroom(db);
  const [ana, benny, chloe, dev] = studentIds;
  const layoutId = createLayout(db, { sectionId, name: 'Tables' }).id;
  const date = '2026-10-05';
  const { id: chartId } = createChart(db, { yearId, sectionId, layoutId, date });
  const wall = () => linesOf(<SeatingWall {...provenDocument(db, 'seating-wall', { chartId })} />);
  expect(wall()).toEqual(['Seating chart', 'Nothing to print: this layout has no seats in it.']);

  addItem(db, layoutId, { kind: 'teacher-desk', col: 0, row: 0 });
  addItem(db, layoutId, { kind: 'table', col: 2, row: 1 });
  const seats = requireLayout(db, layoutId).seats.map(({ id }) => id);
  for (const [place, studentId] of [ana, benny, chloe].entries())
    assignSeat(db, { chartId, studentId, seatId: seats[place] ?? '' });
  const flag = { flag_type: 'allergy', description: 'Nuts', severity: 'critical' };
  insertRow(db, 'health_flag', { ...flag, student_id: dev });
  insertRow(db, 'health_flag', { ...flag, student_id: chloe, voided_at: date, void_reason: 'Outgrown' });
  mergeStudents(db, { survivorId: benny, mergedId: dev });

  const head = ['Seating from 2026-10-05', expect.stringMatching(/^Room 12 · Tables · printed /)];
  expect(wall()).toEqual([...head, 'teacher deskAnaBennyChloeFront of the room is at the top.']);
  const sub = provenDocument(db, 'seating-sub', { chartId });
  expect(linesOf(<SeatingSub {...sub} />)).toEqual([
    ...head,
    expect.stringMatching(/^teacher deskAAnaBBenny✚CChloeFront of the room .* ✚ marks a health alert/),
  ]);
  expect(() => provenDocument(db, 'seating-wall', { chartId: 'gone' })).toThrow(
    'That seating chart no longer exists.',
  );
});

it('tells a substitute which of two with one name sits where, also when it is printed in August', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-08-10T09:00:00') });
  onTestFinished(() => void vi.useRealTimers());
  const db = testDatabase();
  const { sectionId, yearId, studentIds } = classroom(db);
  const [ana, benny, chloe] = studentIds;
  updateStudent(db, chloe, { preferred_name: 'Ana' });
  const layoutId = createLayout(db, { sectionId, name: 'Tables' }).id;
  addItem(db, layoutId, { kind: 'table', col: 2, row: 1 });
  const { id: chartId } = createChart(db, { yearId, sectionId, layoutId, date: '2026-10-05' });
  const seats = requireLayout(db, layoutId).seats.map(({ id }) => id);
  for (const [place, studentId] of [chloe, benny, ana].entries())
    assignSeat(db, { chartId, studentId, seatId: seats[place] ?? '' });
  const [, , room] = linesOf(<SeatingSub {...provenDocument(db, 'seating-sub', { chartId })} />);
  expect(room).toMatch(
    /^AAna3BBennyAAna1Front .* A number beside a name is the child’s place on the class list\.$/,
  );
});

it('says in the folder of a substitute that there is no chart', () => {
  const db = testDatabase();
  const page = noChartData(db, classroom(db).sectionId, '2026-10-06');
  expect(linesOf(<SeatingSub {...page} />)).toEqual([
    'Seating chart',
    expect.stringMatching(/^Room 12 · for 2026-10-06 · printed /),
    expect.stringMatching(/^No seating chart for 2026-10-06\. The class sits as it sits\./),
  ]);
});
