import {
  type ClosingStatus,
  CONFERENCE_DEFAULT_TONE,
  CONFERENCE_DIRECTION,
  CONFERENCE_TOPIC,
  MODALITY_LABEL,
  MODALITY_TO_METHOD,
} from '#shared/conferences/kinds';
import type { Appointment } from '#shared/conferences/replies';
import type { ContactTone } from '#shared/family/kinds';
import { joinWithAnd } from '#shared/text/sentence';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { logContact } from '../family';
import { assertSlotFree, requireAppointment } from './appointments';
import { ConferenceError } from './error';
import { requireRound } from './rounds';

export interface Closing {
  appointmentId: string;
  status: ClosingStatus;
  outcomeNote?: string | null;
  /** `tone` and `followUpDate` go into the contact entry, which only a held conference gets. */
  tone?: ContactTone;
  followUpDate?: string | null;
}

interface Closed {
  appointment: Appointment;
  /** The new entry in the contact log, if the conference was held. */
  contactEntryIds: string[];
}

/** Records how a conference ended. A held one is also filed as a contact with the family, but only once. */
export function closeAppointment(db: Db, closing: Closing): Closed {
  const { appointmentId, status } = closing;
  const appointment = requireAppointment(db, appointmentId);
  const { yearId, id: roundId } = requireRound(db, appointment.roundId);
  assertYearOpen(db, yearId);
  // The time of a cancelled conference may have been given to another family.
  if (appointment.status === 'cancelled' && status !== 'cancelled' && appointment.startsAt)
    assertSlotFree(db, roundId, appointment.startsAt, appointmentId);

  const outcomeNote = closing.outcomeNote?.trim() || null;
  return inTransaction(db, () => {
    const filed = status === 'held' ? fileContact(db, yearId, appointment, { ...closing, outcomeNote }) : [];
    sql(
      db,
      `UPDATE conference_appointment
       SET status = :status, outcome_note = :outcomeNote, contact_entry_id = COALESCE(:entryId, contact_entry_id),
           updated_at = :now
       WHERE id = :appointmentId`,
    ).run({ appointmentId, status, outcomeNote, entryId: filed[0] ?? null, now: nowIso() });
    return { appointment: requireAppointment(db, appointmentId), contactEntryIds: filed };
  });
}

function fileContact(
  db: Db,
  yearId: string,
  { studentId, startsAt, modality, recipients, contactEntryId }: Appointment,
  { outcomeNote, tone = CONFERENCE_DEFAULT_TONE, followUpDate = null }: Closing,
): string[] {
  if (!startsAt) throw new ConferenceError('A conference has to have a time before it can be held.');
  if (contactEntryId) throw new ConferenceError('That conference has already been closed and filed.');
  const who = joinWithAnd(recipients.map(({ name }) => name)) || 'the family';
  // An entry without a summary would not count as contact about this child.
  const summary =
    outcomeNote ?? `Conference held ${startsAt.slice(0, 10)}, ${MODALITY_LABEL[modality]}, with ${who}.`;
  const entries = logContact(db, {
    yearId,
    studentIds: [studentId],
    method: MODALITY_TO_METHOD[modality],
    direction: CONFERENCE_DIRECTION,
    tone,
    occurredAt: startsAt,
    perStudent: {
      [studentId]: {
        summary,
        topics: [CONFERENCE_TOPIC],
        recipientIds: recipients.map(({ adultId }) => adultId),
        followUpDate,
      },
    },
  });
  return entries.map(({ id }) => id);
}

/**
 * Removes the appointment from every list. The reason is kept, so that a family with a printed slip can still be told why.
 */
export function voidAppointment(db: Db, appointmentId: string, reason: string): void {
  requireAppointment(db, appointmentId);
  if (!reason.trim()) throw new ConferenceError('Voiding an appointment needs a reason.');
  sql(
    db,
    `UPDATE conference_appointment SET voided_at = :now, void_reason = :reason, updated_at = :now
     WHERE id = :appointmentId`,
  ).run({ appointmentId, reason: reason.trim(), now: nowIso() });
}
