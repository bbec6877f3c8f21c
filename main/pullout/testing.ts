import { classroom, testDatabase } from '../db/testing';
import { addMember } from './members';
import { addGroup, addService } from './services';

/** Tuesday 2026-10-06, and the week it is in. */
export const TUESDAY = '2026-10-06';
export const WEEK = ['2026-10-05', '2026-10-11'] as const;

type Terms = Partial<Omit<Parameters<typeof addService>[1], 'studentId'>>;

/**
 * Returns the test classroom, with functions that add pull-outs. By default, a pull-out is speech on Tuesdays from 10:00 to
 * 10:30, all year.
 */
export function testPullouts() {
  const db = testDatabase();
  const room = classroom(db);
  const from = '2026-09-01';
  const terms = (given: Terms) => ({
    ...({ yearId: room.yearId, kind: 'speech', start: '10:00', end: '10:30', effectiveFrom: from } as const),
    ...(!given.cycleDayIds && { weekdays: [2] }),
    ...given,
  });
  return {
    db,
    ...room,
    service: (studentId: string, given: Terms = {}) => addService(db, { ...terms(given), studentId }),
    group(name: string, studentIds: string[], given: Terms = {}) {
      const groupId = addGroup(db, { ...terms(given), name });
      for (const studentId of studentIds) addMember(db, { groupId, studentId, from });
      return groupId;
    },
  };
}
