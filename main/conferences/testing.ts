import type { Appointment } from '#shared/conferences/replies';
import { classroom, testDatabase } from '../db/testing';
import { createAdult } from '../family/adults';
import { createAppointment, type NewAppointment } from './appointments';
import { addWindow, createRound } from './rounds';

/** A Thursday. */
export const THURSDAY = '2026-11-12';

/** The classroom with a round of one evening, 15:30 to 18:00, in slots of a quarter of an hour. */
export function testConferences() {
  const db = testDatabase();
  const room = classroom(db);
  const [ana] = room.studentIds;
  const round = createRound(db, {
    yearId: room.yearId,
    name: 'Fall 2026',
    fromDate: THURSDAY,
    toDate: '2026-11-13',
    slotMinutes: 15,
  });
  addWindow(db, { roundId: round.id, date: THURSDAY, start: '15:30', end: '18:00' });
  return {
    db,
    ...room,
    roundId: round.id,
    /** Ana's, unless told otherwise. */
    adult: (name: string, priority = 1, preferredLanguage: string | null = null, studentId = ana) =>
      createAdult(db, { studentId, kind: 'guardian', name, priority, preferredLanguage }).id,
    /** Ana's, unless told otherwise; without a time it is not booked. */
    book: (start?: string, given: Partial<NewAppointment> = {}): Appointment =>
      createAppointment(db, {
        roundId: round.id,
        studentId: ana,
        ...(start && { date: THURSDAY, start }),
        ...given,
      }),
  };
}
