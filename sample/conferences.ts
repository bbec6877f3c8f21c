import type { BookedSlot } from '#shared/conferences/replies';
import type { Child, Sample } from './sample';

/**
 * `looking`: three evenings. One is over, one is today, and on the third only half of the times are booked. `measuring`: all
 * families, twice a year.
 */
export function conferences(sample: Sample): void {
  const { size, days, daysAhead, today } = sample;
  if (size === 'looking') {
    addRoundToLookAt(sample, [days.at(-2) ?? today, today, daysAhead[0] ?? today]);
  } else {
    for (const [name, first] of [
      ['Fall', 50],
      ['Spring', 130],
    ] as const)
      addWholeRound(sample, `${name} conferences`, days.slice(first, first + 6));
  }
}

function addRound({ ask, year }: Sample, name: string, days: string[], [start, end]: [string, string]) {
  const [fromDate = ''] = days;
  const toDate = days.at(-1) ?? fromDate;
  const { round } = ask('conference:create-round', {
    yearId: year.id,
    name,
    fromDate,
    toDate,
    slotMinutes: 15,
  });
  for (const date of days) {
    ask('conference:add-window', { roundId: round.id, date, start, end });
    ask('conference:add-break', { roundId: round.id, date, start: '16:30', end: '16:45', label: 'Tea' });
  }
  return round.id;
}

/** Books a conference with the guardian who is first on the child's call list. */
function book({ ask }: Sample, roundId: string, { id: studentId }: Child, slot: BookedSlot | undefined) {
  const first = ask('family:adults', { studentId }).adults.find(({ kind }) => kind === 'guardian');
  return ask('conference:create-appointment', {
    roundId,
    studentId,
    recipientIds: first ? [first.id] : [],
    ...(slot && { date: slot.date, start: slot.start }),
  }).appointment;
}

const STRENGTHS = [
  'Asks the questions that others do not dare to ask.',
  'Finished every book of the autumn list, and helps at the reading table.',
  'Careful drawings, neat columns, patient with younger children.',
];
const GOALS = ['Times tables to 12 by the winter break.', 'One page of writing a week without help.'];

function addRoundToLookAt(sample: Sample, evenings: string[]): void {
  const { ask, at, random, classes, days, today } = sample;
  const [firstDay = today, , lastDay = today] = evenings;
  const children = classes[0]?.children ?? [];
  const notYet = new Set(random.some(children, 5));
  const roundId = at(days.at(-9) ?? today, '15:50', () => {
    const id = addRound(sample, 'Fall conferences', evenings, ['15:30', '18:00']);
    const { slots } = ask('conference:grid', { roundId: id });
    const booked = children.filter((child) => !notYet.has(child)).slice(0, slots.length - 3);
    for (const [place, child] of booked.entries()) book(sample, id, child, slots[place]);
    return id;
  });

  at(days.at(-5) ?? today, '16:10', () => {
    const { slots } = ask('conference:grid', { roundId });
    const upcoming = slots.flatMap(({ appointment }) =>
      appointment?.startsAt && appointment.startsAt >= today ? appointment : [],
    );
    const [spanish, byPhone, both, taken, off] = upcoming;
    if (!spanish || !byPhone || !both || !taken || !off) return;
    ask('conference:update-appointment', {
      appointmentId: spanish.id,
      interpreterState: 'requested',
      interpreterLanguage: 'Spanish',
      location: 'Room 12',
    });
    ask('conference:update-appointment', {
      appointmentId: byPhone.id,
      modality: 'phone',
      location: 'They call the office line, (555) 0100, extension 12',
    });
    // The parents of this child come separately, so the second one gets another appointment.
    const adults = ask('family:adults', { studentId: both.studentId }).adults;
    const freeSlot = slots.findLast(({ appointment }) => !appointment);
    if (freeSlot)
      ask('conference:create-appointment', {
        ...{ roundId, studentId: both.studentId, date: freeSlot.date, start: freeSlot.start },
        recipientIds: adults.slice(1, 2).map(({ id }) => id),
      });
    ask('conference:schedule', { appointmentId: taken.id, date: null, start: null });
    ask('conference:schedule', { appointmentId: off.id, date: lastDay, start: '18:10' });
    for (const { studentId } of upcoming.slice(0, 6))
      ask('conference:save-prep', {
        ...{ roundId, studentId },
        strengths: random.pick(STRENGTHS),
        goals: random.pick(GOALS),
        includeSupportDetail: random.chance(30),
      });
  });

  at(firstDay, '18:05', () => {
    const { appointments } = ask('conference:appointments', { roundId, date: firstDay });
    for (const [place, { id: appointmentId }] of appointments.entries())
      ask('conference:close', {
        appointmentId,
        status: place === 4 ? 'no-show' : place === 6 ? 'cancelled' : 'held',
        ...(place % 3 === 0 && { outcomeNote: 'We agreed on a quiet half hour for reading after supper.' }),
      });
  });
}

/** Adds a round to which every family of every class came. */
function addWholeRound(sample: Sample, name: string, days: string[]): void {
  const { ask, at, classes, random } = sample;
  const [firstDay = '', lastDay = days.at(-1) ?? firstDay] = [days[0], days.at(-1)];
  const roundId = at(firstDay, '07:30', () => {
    const id = addRound(sample, name, days, ['08:00', '18:00']);
    const { slots } = ask('conference:grid', { roundId: id });
    for (const [place, child] of classes.flatMap(({ children }) => children).entries()) {
      book(sample, id, child, slots[place]);
      ask('conference:save-prep', { roundId: id, studentId: child.id, strengths: random.pick(STRENGTHS) });
    }
    return id;
  });
  at(lastDay, '18:10', () => {
    for (const { id, startsAt } of ask('conference:appointments', { roundId }).appointments)
      if (startsAt) ask('conference:close', { appointmentId: id, status: 'held' });
  });
}
