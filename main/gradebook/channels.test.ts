import { afterEach, expect, it } from 'vitest';
import { classroom, testDatabase } from '../db/testing';
import { state } from '../state';
import { gradebookChannels as channels } from './channels';
import { closeYear } from './testing';

afterEach(() => {
  delete state.db;
});

it('sets a subject up when its class is listed, and reads it in any year from then on', () => {
  const db = testDatabase();
  state.db = db;
  const { sectionId, subjectId, periodId, studentIds, yearId } = classroom(db);
  expect(channels['subject:list']({ sectionId })).toEqual({
    subjects: [{ id: subjectId, name: 'Math', sort: 0 }],
  });
  const { id: assignmentId } = channels['grade:create-assignment']({
    subjectId,
    gradingPeriodId: periodId,
    yearId,
    name: 'Quiz',
    assignedDate: '2026-09-10',
    pointsPossible: 1000,
  });
  const [ana, ben] = studentIds;
  const scores = [
    { assignmentId, studentId: ana, earned: 900 },
    { assignmentId, studentId: ben },
  ];
  expect(channels['grade:set-scores']({ scores })).toEqual({ written: 2 });

  closeYear(db);
  expect(channels['grade:grid']({ subjectId, gradingPeriodId: periodId }).cells).toHaveLength(1);
  expect(() => channels['grade:set-scores']({ scores })).toThrow('school year is closed');
  db.prepare('DELETE FROM subject_grade_config').run();
  expect(() => channels['subject:list']({ sectionId })).toThrow('school year is closed');
});
