import { randomUUID } from 'node:crypto';
import type { InterpreterState, Modality } from '#shared/conferences/kinds';
import type { Appointment, Round } from '#shared/conferences/replies';
import { minutesOf, toTime } from '#shared/schedule/day';
import { nowIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { displayNamesInYear, namesInYear, resolveCanonical, STILL_HERE } from '../roster';
import { ConferenceError } from './error';
import { requireRound } from './rounds';
import { type SlipFacts, slipConsequenceOf } from './slips';

type Row = Omit<Appointment, 'studentName' | 'interpreterNeeded' | 'recipients'> & {
  yearId: string;
  recipients: string;
};

/** `where` must select appointments of a single round: their names are looked up in one school year. */
function appointments(db: Db, where: string, ...values: string[]): Appointment[] {
  const rows = sql<Row>(
    db,
    `SELECT appointment.id, round_id AS roundId, student_id AS studentId, starts_at AS startsAt, ends_at AS endsAt,
            status, modality, location, interpreter_state AS interpreterState,
            interpreter_language AS interpreterLanguage, outcome_note AS outcomeNote,
            (SELECT id FROM contact_entry WHERE id = contact_entry_id AND voided_at IS NULL) AS contactEntryId,
            (SELECT year_id FROM conference_round WHERE id = round_id) AS yearId,
            (SELECT json_group_array(json_object('adultId', adult.id, 'name', name,
                                                 'preferredLanguage', preferred_language)
                                     ORDER BY priority, name, recipient.rowid)
             FROM conference_recipient AS recipient JOIN adult ON adult.id = adult_id
             WHERE appointment_id = appointment.id) AS recipients
     FROM conference_appointment AS appointment JOIN student ON student.id = student_id
     WHERE ${where}
     ORDER BY starts_at IS NULL, starts_at, last_name, first_name, appointment.rowid`,
  ).all(...values);
  const ids = rows.map(({ studentId }) => studentId);
  const nameOf = displayNamesInYear(db, rows[0]?.yearId ?? '', ids);
  return rows.map(({ yearId: _, recipients, ...row }) => ({
    ...row,
    studentName: nameOf(row.studentId),
    interpreterNeeded: row.interpreterState !== 'none',
    recipients: JSON.parse(recipients),
  }));
}

/** Also returns removed appointments. */
export const readAppointment = (db: Db, appointmentId: string): Appointment | undefined =>
  appointments(db, 'appointment.id = ?', appointmentId)[0];

export function requireAppointment(db: Db, appointmentId: string): Appointment {
  const appointment = readAppointment(db, appointmentId);
  if (!appointment) throw new ConferenceError('That appointment no longer exists.');
  return appointment;
}

/**
 * Leaves out the appointments of a removed child, so that other families can have these times. A conference that was held or
 * missed stays in the list. If the child is restored, all appointments are listed again.
 */
const LIVE = `round_id = ? AND appointment.voided_at IS NULL
  AND (status IN ('held', 'no-show') OR ${STILL_HERE})`;

/** Sorted by time. Appointments without a time come last, and are left out if a `date` is given. */
export const listAppointments = (db: Db, roundId: string, date?: string): Appointment[] =>
  date === undefined
    ? appointments(db, LIVE, roundId)
    : appointments(
        db,
        `${LIVE} AND starts_at BETWEEN ? AND ?`,
        roundId,
        `${date}T00:00:00`,
        `${date}T23:59:59`,
      );

/** Returns the times that are stored with an appointment. They stay as they are if the slots around it change later. */
function slotTimes({ slotMinutes }: Round, date: string, start: string) {
  const end = minutesOf(start) + slotMinutes;
  if (end >= 24 * 60)
    throw new ConferenceError('A conference has to end before midnight. Choose an earlier time.');
  return { startsAt: `${date}T${start}:00`, endsAt: `${date}T${toTime(end)}:00` };
}

/** Refuses a time at which the round already has an appointment. Cancelled and removed ones do not count. */
export function assertSlotFree(db: Db, roundId: string, startsAt: string, exceptId = ''): void {
  const there = sql<{ studentId: string; yearId: string }>(
    db,
    `SELECT student_id AS studentId, (SELECT year_id FROM conference_round WHERE id = round_id) AS yearId
     FROM conference_appointment AS appointment
     WHERE ${LIVE} AND starts_at = ? AND status <> 'cancelled' AND appointment.id <> ?`,
  ).get(roundId, startsAt, exceptId);
  if (!there) return;
  const name = namesInYear(db, there.yearId, [there.studentId])(there.studentId);
  throw new ConferenceError(
    `${startsAt.slice(11, 16)} on ${startsAt.slice(0, 10)} already holds ${name}'s conference. Move that one first, or choose another slot.`,
  );
}

export interface NewAppointment {
  roundId: string;
  studentId: string;
  recipientIds?: string[];
  modality?: Modality;
  location?: string;
  date?: string;
  start?: string;
}

export function createAppointment(db: Db, input: NewAppointment): Appointment {
  const { roundId, recipientIds = [], modality = 'in-person', location, date, start } = input;
  const round = requireRound(db, roundId);
  assertYearOpen(db, round.yearId);
  const times = date && start ? slotTimes(round, date, start) : null;
  if (times) assertSlotFree(db, roundId, times.startsAt);
  const id = randomUUID();
  return inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO conference_appointment
         (id, round_id, student_id, starts_at, ends_at, status, modality, location, created_at, updated_at)
       VALUES (:id, :roundId, :studentId, :startsAt, :endsAt, :status, :modality, :location, :now, :now)`,
    ).run({
      id,
      roundId,
      studentId: resolveCanonical(db, input.studentId),
      ...(times ?? { startsAt: null, endsAt: null }),
      status: times ? 'scheduled' : 'unscheduled',
      modality,
      location: location?.trim() || null,
      now: nowIso(),
    });
    addRecipients(db, id, recipientIds);
    return requireAppointment(db, id);
  });
}

function addRecipients(db: Db, appointmentId: string, adultIds: readonly string[]): void {
  for (const adultId of adultIds) {
    const { changes } = sql(
      db,
      `INSERT INTO conference_recipient (id, appointment_id, adult_id, created_at)
       SELECT ?, ?, id, ? FROM adult WHERE id = ?`,
    ).run(randomUUID(), appointmentId, nowIso(), adultId);
    if (changes === 0) throw new ConferenceError('That adult is not on file.');
  }
}

/** A change may contradict the printed slip that a family has. Then it is refused unless `confirmed` is true. */
interface Confirmable {
  confirmed?: boolean;
}

function assertSlipAgrees(db: Db, appointmentId: string, after: SlipFacts, { confirmed }: Confirmable): void {
  const consequence = slipConsequenceOf(db, appointmentId, after);
  if (consequence && confirmed !== true) throw new ConferenceError(consequence.message);
}

interface Move extends Confirmable {
  appointmentId: string;
  /** If `date` or `start` is missing, the appointment is taken out of its slot. */
  date?: string | null;
  start?: string | null;
}

export function scheduleAppointment(
  db: Db,
  { appointmentId, date, start, ...confirmable }: Move,
): Appointment {
  const { roundId, status } = requireAppointment(db, appointmentId);
  const round = requireRound(db, roundId);
  assertYearOpen(db, round.yearId);
  const times = date && start ? slotTimes(round, date, start) : null;
  assertSlipAgrees(db, appointmentId, { startsAt: times?.startsAt ?? null }, confirmable);

  if (times) assertSlotFree(db, roundId, times.startsAt, appointmentId);
  else if (status === 'held' || status === 'no-show')
    throw new ConferenceError('A conference that has already happened keeps its time.');
  const booked = status === 'unscheduled' || status === 'cancelled' ? 'scheduled' : status;
  sql(
    db,
    `UPDATE conference_appointment
     SET starts_at = :startsAt, ends_at = :endsAt, status = :status, updated_at = :now
     WHERE id = :appointmentId`,
  ).run({
    appointmentId,
    ...(times ?? { startsAt: null, endsAt: null }),
    status: times ? booked : 'unscheduled',
    now: nowIso(),
  });
  return requireAppointment(db, appointmentId);
}

interface Arrangement extends Confirmable {
  modality?: Modality;
  location?: string | null;
  interpreterState?: InterpreterState;
  interpreterLanguage?: string | null;
}

/** Changes how and where the conference takes place, and its interpreter. Absent fields stay as they are. */
export function updateAppointment(
  db: Db,
  appointmentId: string,
  { confirmed, ...changes }: Arrangement,
): Appointment {
  const stored = requireAppointment(db, appointmentId);
  const { modality, location } = changes;
  assertSlipAgrees(db, appointmentId, { modality, location }, { confirmed });
  const { interpreterState, interpreterLanguage, ...after } = withChanges(stored, changes);
  sql(
    db,
    `UPDATE conference_appointment
     SET modality = :modality, location = :location, interpreter_state = :interpreterState,
         interpreter_language = :interpreterLanguage, updated_at = :now
     WHERE id = :appointmentId`,
  ).run({
    appointmentId,
    modality: after.modality,
    location: after.location?.trim() || null,
    interpreterState,
    interpreterLanguage: interpreterState === 'none' ? null : interpreterLanguage?.trim() || null,
    now: nowIso(),
  });
  return requireAppointment(db, appointmentId);
}

/** Replaces the whole list. An interpreter who was arranged stays arranged. */
export function setRecipients(
  db: Db,
  appointmentId: string,
  adultIds: string[],
  confirmable: Confirmable = {},
): Appointment {
  requireAppointment(db, appointmentId);
  const names = new Map(
    sql<{ id: string; name: string }>(
      db,
      'SELECT id, name FROM adult WHERE id IN (SELECT value FROM json_each(?))',
    )
      .all(JSON.stringify(adultIds))
      .map(({ id, name }) => [id, name]),
  );
  const recipients = adultIds.map((id) => ({ name: names.get(id) ?? '' }));
  assertSlipAgrees(db, appointmentId, { recipients }, confirmable);
  return inTransaction(db, () => {
    sql(db, 'DELETE FROM conference_recipient WHERE appointment_id = ?').run(appointmentId);
    addRecipients(db, appointmentId, adultIds);
    sql(db, 'UPDATE conference_appointment SET updated_at = ? WHERE id = ?').run(nowIso(), appointmentId);
    return requireAppointment(db, appointmentId);
  });
}

/**
 * Returns the preferred language of the first invited adult who has one. Only a suggestion: the family may bring somebody
 * who speaks both languages.
 */
export function interpreterSuggestion(db: Db, appointmentId: string): string | null {
  const languages = requireAppointment(db, appointmentId).recipients.map(({ preferredLanguage }) =>
    preferredLanguage?.trim(),
  );
  return languages.find(Boolean) ?? null;
}
