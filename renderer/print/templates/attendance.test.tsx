import { expect, it } from 'vitest';
import { attendanceLetterData, attendanceSummaryData } from '../../../main/attendance/letters';
import { THURSDAY, TUESDAY, testRegister, WEDNESDAY } from '../../../main/attendance/testing';
import { updateStudent } from '../../../main/roster/records';
import { linesOf } from '../../testing/paper';
import { AttendanceLetter, AttendanceSummary } from './attendance';

it('prints a child’s days by date, and a class in one table', () => {
  const { db, studentIds, sectionId, yearId, mark, take } = testRegister();
  const [ana, benny] = studentIds;
  updateStudent(db, benny, { school_id: 'B7' });
  mark(benny, TUESDAY, { status: 'absent', reason: 'medical' });
  mark(benny, WEDNESDAY, { arrival: '09:15' });
  take(TUESDAY, WEDNESDAY);

  const letter = (id: string, from: string) =>
    linesOf(<AttendanceLetter {...attendanceLetterData(db, id, yearId, { from, to: THURSDAY })} />);
  const lines = letter(benny, TUESDAY);
  expect(lines.slice(0, 2)).toEqual([
    'Attendance summary — Benny',
    expect.stringMatching(/^Benjamin Brooks · student ID B7 · 2026-10-06 to 2026-10-08 · printed /),
  ]);
  expect(lines).toEqual(
    expect.arrayContaining([
      'Late arrivals — excused / unexcused|0 / 1|',
      'Attendance rate|50.0%|',
      '2026-10-06|Medical appointment|Yes|',
      '2026-10-07|09:15|Not yet verified|No|',
    ]),
  );
  const blank = letter(ana, THURSDAY);
  expect(blank).toContain('No absences or late arrivals were recorded in this period.');
  expect(blank.join()).not.toMatch(/rate|student ID/);

  const summary = (section: string, from: string) =>
    linesOf(<AttendanceSummary {...attendanceSummaryData(db, section, yearId, { from, to: THURSDAY })} />);
  expect(summary(sectionId, WEDNESDAY)[1]).toMatch(/· attendance taken on 1 day$/);
  expect(summary(sectionId, TUESDAY)).toContain('Benny · Benjamin Brooks|2|1|1|0|1|0|50.0%|');
  expect(summary(sectionId, THURSDAY)).toContain('Ana · Ana Alvarez|0|0|0|0|0|0|—|');
  expect(summary('none', TUESDAY)).toContain('No students had this class as their homeroom in this period.');
});

it.each([AttendanceLetter, AttendanceSummary])('says so when there is nothing to print', (Template) => {
  expect(linesOf(<Template payload={{}} params={{}} />)).toEqual([
    'Nothing to print: no attendance data was provided for this document.',
  ]);
});
