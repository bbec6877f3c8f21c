import { expect, test } from 'vitest';
import { IPC } from '#shared/ipc/channels';
import { limitsOf } from './limits';

test('a field is asked for what main will ask', () => {
  expect(limitsOf(IPC.gradeCreateAssignment, 'name')).toEqual({
    required: 'An assignment needs a name.',
    longest: 200,
  });
  expect(limitsOf(IPC.gradeCreateAssignment, 'assignedDate')).toMatchObject({ required: true });
  expect(limitsOf(IPC.gradeCreateAssignment, 'dueDate')).not.toHaveProperty('required');
  expect(limitsOf(IPC.supportSetService, 'minutesPerWeek')).toEqual({ required: true, min: 0, max: 3000 });
  expect(limitsOf(IPC.gradeCreateCategory, 'dropLowest')).toEqual({ min: 0, max: 100 });
  expect(limitsOf(IPC.behaviorCreate, 'entry', 'location')).toEqual({ longest: 200 });
  expect(limitsOf(IPC.attendanceMarkMany, 'marks', 'note')).toEqual({ longest: 1000 });
});
