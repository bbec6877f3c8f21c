import { onTestFinished, vi } from 'vitest';
import { type Classroom, classroom, testDatabase } from '../db/testing';
import { type DayMark, markDay, takeAttendance } from './register';

/** Tuesday to Thursday of a week without a holiday. */
export const [TUESDAY, WEDNESDAY, THURSDAY] = ['2026-10-06', '2026-10-07', '2026-10-08'] as const;

/**
 * Sets up the test classroom, and functions that mark its children and take its register. Today is the Monday after
 * `THURSDAY`, unless the test has set a fake clock itself.
 */
export function testRegister() {
  if (!vi.isFakeTimers()) {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-10-12T15:00:00') });
    onTestFinished(() => void vi.useRealTimers());
  }
  const db = testDatabase();
  const room: Classroom = classroom(db);
  const { sectionId, yearId } = room;
  return {
    db,
    ...room,
    mark: (studentId: string, date: string, mark: Partial<DayMark> = {}) =>
      markDay(db, { studentId, date, sectionId, yearId, status: 'present', ...mark }),
    take: (...dates: string[]) => {
      for (const date of dates) takeAttendance(db, sectionId, yearId, date);
    },
  };
}
