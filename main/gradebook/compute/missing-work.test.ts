import { randomUUID } from 'node:crypto';
import { expect, it } from 'vitest';
import { voidAssignment } from '../store';
import { testGradebook } from '../testing';
import { missingWork } from './missing-work';

it('lists missing work by child and due date, aged in school days', () => {
  const { db, sectionId, yearId, studentIds, subjectId, assign, score } = testGradebook();
  // Due on a Friday. The next day is a school day, and the Monday is a holiday.
  const friday = { assignedDate: '2026-10-01', dueDate: '2026-10-09' };
  const essay = assign('Essay', 10, friday);
  const quiz = assign('Quiz', 10, { assignedDate: '2026-10-01' });
  const removed = assign('Removed', 10, friday);
  for (const [date, kind] of [
    ['2026-10-10', 'school'],
    ['2026-10-12', 'holiday'],
  ]) {
    db.prepare(
      `INSERT INTO calendar_day (id, year_id, day_date, kind, created_at, updated_at) VALUES (?, ?, ?, ?, '', '')`,
    ).run(randomUUID(), yearId, date, kind);
  }
  score(essay, 'missing', 'missing', 9);
  score(quiz, null, 'missing');
  score(removed, 'missing');
  voidAssignment(db, removed, 'Snow day');
  // Ana has left the class. Her scores are still stored, but no longer listed.
  db.prepare(`UPDATE enrollment SET voided_at = 'now', void_reason = 'moved' WHERE student_id = ?`).run(
    studentIds[0],
  );

  const rows = missingWork(db, sectionId, yearId, '2026-10-13');
  expect(rows.map((row) => [row.studentName, row.assignmentName, row.ageInSchoolDays])).toEqual([
    ['Benny Brooks', 'Quiz', 8],
    ['Benny Brooks', 'Essay', 2],
  ]);
  expect(rows[1]).toMatchObject({ subjectId, subjectName: 'Math', dueDate: '2026-10-09' });
  expect(missingWork(db, sectionId, yearId, '2026-10-09').at(-1)?.ageInSchoolDays).toBe(0);
});
