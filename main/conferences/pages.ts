import { generateSlots, slotDates } from '#shared/conferences/grid';
import { MODALITY_LABEL } from '#shared/conferences/kinds';
import type { SlotFields } from '#shared/conferences/print';
import type { Appointment } from '#shared/conferences/replies';
import type { DocumentData } from '#shared/print/templates';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { namesOf } from '../documents';
import { goesByNames, listPlacesInYear } from '../roster';
import { listAppointments, requireAppointment } from './appointments';
import { requireStudent } from './prep-pages';
import { requireRound, roundConfig } from './rounds';
import { dateOf, timeOf } from './slips';

/**
 * Builds the documents with conference times: the slip for a family, the teacher's schedule of a day, and the sign-up sheet
 * for the corridor.
 */

export function slotFields(appointment: Appointment): SlotFields {
  const { startsAt, endsAt, modality, location, status, interpreterNeeded } = appointment;
  return {
    date: dateOf(startsAt),
    start: timeOf(startsAt),
    end: timeOf(endsAt),
    modality,
    modalityLabel: MODALITY_LABEL[modality],
    location,
    interpreter: interpreterNeeded
      ? { state: appointment.interpreterState, language: appointment.interpreterLanguage }
      : null,
    status,
  };
}

const recipientNames = ({ recipients }: Appointment) => recipients.map(({ name }) => name);

/** Also works for an appointment without a time, although the screen offers no slip for one. */
export function slipData(
  db: Db,
  { appointmentId }: { appointmentId: string },
): DocumentData<'conference-slip'> {
  const appointment = requireAppointment(db, appointmentId);
  const { name, yearId } = requireRound(db, appointment.roundId);
  return {
    payload: {
      ...namesOf(db, requireStudent(db, appointment.studentId), { yearId }),
      RCP: recipientNames(appointment),
      SLOT: slotFields(appointment),
    },
    params: { roundName: name, generatedOn: todayIso() },
  };
}

interface RoundScope {
  roundId: string;
  /** Used only for the class name in the heading. */
  sectionId?: string;
}

const contextOf = (db: Db, { roundId, sectionId = '' }: RoundScope) => ({
  roundName: requireRound(db, roundId).name,
  sectionName: sectionName(db, sectionId),
  generatedOn: todayIso(),
});

/** Lists the appointments of that day for children of all classes. */
export function dayScheduleData(
  db: Db,
  { date, ...scope }: RoundScope & { date: string },
): DocumentData<'conference-day-schedule'> {
  const params = contextOf(db, scope);
  const meetings = listAppointments(db, scope.roundId, date).filter(({ status }) => status !== 'cancelled');
  const ids = meetings.map(({ studentId }) => studentId);
  const goesBy = goesByNames(db, ids);
  const listPlace = listPlacesInYear(db, requireRound(db, scope.roundId).yearId, date);
  return {
    payload: {
      'ID-GN': ids.map((id) => ({ goesBy: goesBy(id), listPlace: listPlace(id) })),
      RCP: meetings.map(recipientNames),
      SLOT: meetings.map(slotFields),
    },
    params: { ...params, date, handling: 'Teacher’s running order.' },
  };
}

/** Lists every slot, booked or not: people who pass the door must not learn which families come. */
export function signupData(db: Db, scope: RoundScope): DocumentData<'conference-signup'> {
  const params = contextOf(db, scope);
  const slots = generateSlots(roundConfig(requireRound(db, scope.roundId)));
  return { payload: {}, params: { ...params, dates: slotDates(slots), slots } };
}
