import { randomUUID } from 'node:crypto';
import type { Modality } from '#shared/conferences/kinds';
import type { Appointment } from '#shared/conferences/replies';
import { SLIP_WARNING_END } from '#shared/conferences/slip';
import { joinWithAnd } from '#shared/text/sentence';
import { nowIso } from '#shared/time';
import { weekdayName } from '#shared/week';
import { type Db, sql } from '../db/sql';

/** Records which slips were printed, and finds out whether a change would contradict the last one. */

interface PrintedSlip {
  printedAt: string;
  date: string | null;
  start: string | null;
  end: string | null;
  modality: Modality | null;
  location: string | null;
  /** The names of the adults on the slip. */
  recipients: string[];
}

/** `dateOf` returns the date of a stored moment, and `timeOf` its time as `HH:MM`. */
export const dateOf = (moment: string | null): string | null => moment?.slice(0, 10) ?? null;
export const timeOf = (moment: string | null): string | null => moment?.slice(11, 16) ?? null;

/** Call this once the slip is printed, not when it is only saved as a PDF: then no family has it yet. */
export function recordSlipPrint(db: Db, appointmentId: string, appointment: Appointment): void {
  const { startsAt, endsAt, modality, location, recipients } = appointment;
  sql(
    db,
    `INSERT INTO conference_slip_print (id, appointment_id, printed_at, slot_date, slot_start, slot_end, modality,
                                        location, recipients, created_at)
     VALUES (:id, :appointmentId, :now, :date, :start, :end, :modality, :location, :recipients, :now)`,
  ).run({
    id: randomUUID(),
    appointmentId,
    date: dateOf(startsAt),
    start: timeOf(startsAt),
    end: timeOf(endsAt),
    modality,
    location,
    recipients: JSON.stringify(recipients.map(({ name }) => name)),
    now: nowIso(),
  });
}

export function lastPrintedSlip(db: Db, appointmentId: string): PrintedSlip | undefined {
  const slip = sql<Omit<PrintedSlip, 'recipients'> & { recipients: string }>(
    db,
    `SELECT printed_at AS printedAt, slot_date AS date, slot_start AS start, slot_end AS "end", modality, location,
            recipients
     FROM conference_slip_print WHERE appointment_id = ? ORDER BY rowid DESC LIMIT 1`,
  ).get(appointmentId);
  return slip && { ...slip, recipients: namesIn(slip.recipients) };
}

function namesIn(stored: string): string[] {
  try {
    const names: unknown = JSON.parse(stored);
    return Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [];
  } catch {
    return [];
  }
}

/** The new values of what a slip says. Absent fields do not change. */
export interface SlipFacts {
  startsAt?: string | null;
  location?: string | null;
  modality?: Modality;
  recipients?: readonly { name: string }[];
}

interface Consequence {
  contradicts: string[];
  message: string;
}

/** Returns null if no slip was printed, or if the last one stays correct. */
export function slipConsequenceOf(db: Db, appointmentId: string, after: SlipFacts): Consequence | null {
  const slip = lastPrintedSlip(db, appointmentId);
  if (!slip) return null;
  const { startsAt, location, modality, recipients } = after;
  const contradicts: string[] = [];
  if (startsAt !== undefined && (dateOf(startsAt) !== slip.date || timeOf(startsAt) !== slip.start))
    contradicts.push(startsAt === null ? 'the conference no longer has a time' : 'the time');
  if (location !== undefined && (location?.trim() || null) !== slip.location)
    contradicts.push('where it happens');
  if (modality !== undefined && modality !== slip.modality) contradicts.push('whether it is in person');
  if (recipients && !sameNames(recipients, slip.recipients)) contradicts.push('who it was addressed to');
  if (contradicts.length === 0) return null;

  const verb = slip.recipients.length > 1 ? 'are' : 'is';
  const message = `${describeHolders(slip)} ${verb} holding a slip that says ${describeSlip(slip)}. This changes ${contradicts.join(' and ')}${SLIP_WARNING_END}`;
  return { contradicts, message };
}

const sameNames = (recipients: readonly { name: string }[], names: readonly string[]) =>
  recipients.length === names.length && recipients.every(({ name }, place) => name === names[place]);

export const describeHolders = ({ recipients }: Pick<PrintedSlip, 'recipients'>): string =>
  joinWithAnd(recipients) || 'Somebody';

export function describeSlip({ date, start, location }: PrintedSlip): string {
  if (!date || !start) return 'a slip with no time on it';
  return `${start} on ${weekdayName(date)} ${date}${location ? `, in ${location}` : ''}`;
}
