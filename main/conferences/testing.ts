import type { Appointment } from '#shared/conferences/replies';
import { classroom, testDatabase } from '../db/testing';
import { createAdult } from '../family/adults';
import { createAppointment, type NewAppointment } from './appointments';
import { addWindow, createRound } from './rounds';

export const THURSDAY = '2026-11-12';

/** Adds a round to the test classroom, with one evening from 15:30 to 18:00 in slots of 15 minutes. */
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
    /** Adds an adult to Ana's family, unless `studentId` is given. */
    adult: (name: string, priority = 1, preferredLanguage: string | null = null, studentId = ana) =>
      createAdult(db, { studentId, kind: 'guardian', name, priority, preferredLanguage }).id,
    /** Books a conference about Ana, unless `given` names another child. Without `start`, it has no time yet. */
    book: (start?: string, given: Partial<NewAppointment> = {}): Appointment =>
      createAppointment(db, {
        roundId: round.id,
        studentId: ana,
        ...(start && { date: THURSDAY, start }),
        ...given,
      }),
  };
}
