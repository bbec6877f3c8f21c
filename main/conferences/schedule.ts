import { generateSlots, isOnGrid, validateRound } from '#shared/conferences/grid';
import type { BookedGrid, UnscheduledStudent } from '#shared/conferences/replies';
import { goesBy } from '#shared/roster/names';
import { type Db, sql } from '../db/sql';
import { classListOn, displayNamesInYear } from '../roster';
import { listAppointments } from './appointments';
import { requireRound, roundConfig } from './rounds';

/** Returns every slot of a round with its appointment, and the appointments that are in no slot. */
export function roundGrid(db: Db, roundId: string): BookedGrid {
  const config = roundConfig(requireRound(db, roundId));
  const slots = generateSlots(config);
  const all = listAppointments(db, roundId);
  const booked = all.filter(({ startsAt }) => startsAt !== null);
  // A slot can have a cancelled appointment and a new one. `live` comes last in the map, so that the new one is shown.
  const live = booked.filter(({ status }) => status !== 'cancelled');
  const at = new Map([...booked, ...live].map((appointment) => [appointment.startsAt, appointment]));
  return {
    roundId,
    problems: validateRound(config),
    slots: slots.map((slot) => ({
      ...slot,
      appointment: at.get(`${slot.date}T${slot.start}:00`) ?? null,
    })),
    // Includes appointments whose time was given to another child while their own child was removed from the roster.
    offGrid: booked.filter(
      (each) =>
        !isOnGrid(slots, each.startsAt?.slice(0, 10) ?? '', each.startsAt?.slice(11, 16) ?? '') ||
        (each.status !== 'cancelled' && at.get(each.startsAt) !== each),
    ),
    withoutTime: all.filter(({ startsAt }) => startsAt === null),
  };
}

/**
 * Lists the children of the class without an appointment. If `asOf` is absent, these are the children who are in the class
 * when the round begins.
 */
export function unscheduledStudents(
  db: Db,
  roundId: string,
  sectionId: string,
  asOf?: string,
): UnscheduledStudent[] {
  const { yearId, fromDate } = requireRound(db, roundId);
  const booked = new Set(
    sql<{ student_id: string }>(
      db,
      `SELECT student_id FROM conference_appointment
       WHERE round_id = ? AND voided_at IS NULL AND status <> 'cancelled'`,
    )
      .all(roundId)
      .map((row) => row.student_id),
  );
  const children = classListOn(db, sectionId, asOf ?? fromDate).filter(({ id }) => !booked.has(id));
  const ids = children.map(({ id }) => id);
  const nameOf = displayNamesInYear(db, yearId, ids);
  return children.map(({ id, ...child }) => ({
    ...{ id, goesBy: goesBy(child), lastName: child.last_name, name: nameOf(id) },
  }));
}

/**
 * Lists the children who have appointments on that day, sorted by time. A child with several appointments is listed once.
 */
export function dayRoster(db: Db, roundId: string, date: string) {
  const children = new Map<string, { studentId: string; goesBy: string; startsAt: string | null }>();
  for (const { studentId, studentName, startsAt } of listAppointments(db, roundId, date))
    if (!children.has(studentId)) children.set(studentId, { studentId, goesBy: studentName, startsAt });
  return [...children.values()];
}
