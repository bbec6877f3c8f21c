import type { Payload } from '#shared/ipc/contract';
import { addDays } from '#shared/time';
import type { Sample } from './sample';

type Draft = Pick<Payload<'forms:create'>, 'title' | 'needsSignature' | 'amountCents' | 'note'>;

/** Adds forms that went home to be signed, paid or read. */
export function forms(sample: Sample): void {
  const { size, days, daysAhead, today } = sample;
  if (size === 'measuring') {
    for (const [place, day] of days.entries())
      if (place % 12 === 2) send(sample, day, addDays(day, 10), TRIP, 96);
    return;
  }
  const ago = (count: number) => days.at(-1 - count) ?? today;
  send(sample, ago(30), ago(20), { title: 'Photo and video consent', needsSignature: true }, 93);
  send(sample, ago(28), ago(23), { title: 'Library agreement' }, 100);
  send(sample, ago(12), ago(1), TRIP, 65);
  send(sample, ago(6), today, { title: 'Recorder order', amountCents: 1250 }, 80);
  send(sample, ago(2), daysAhead[4] ?? today, { title: 'Conference times: first choices' }, 20);
  send(sample, today, daysAhead[8] ?? today, { title: 'Emergency card' }, 0);
  nobodysForm(sample);
}

const TRIP = {
  title: 'Field trip – Science Centre, with lunch at the museum and the planetarium show',
  needsSignature: true,
  amountCents: 1850,
  note: 'The office holds the envelope with the late ones.\nThe association pays for three children. Do not chase them.',
};

/** Sends a form to every class. About `percent` of the children return it. In the `looking` sample, two are excused. */
function send(sample: Sample, sentDate: string, dueDate: string, draft: Draft, percent: number): string {
  const { ask, at, random, classes, days, year, today } = sample;
  const { id: formId } = at(sentDate, '07:50', () =>
    ask('forms:create', {
      ...{ yearId: year.id, sentDate, dueDate, sectionIds: classes.map(({ id }) => id) },
      ...{ ...draft, collectsMoney: draft.amountCents !== undefined },
    }),
  ).form;
  const returnedOn = days.filter((day) => day > sentDate && day <= dueDate);
  const mark = (studentId: string, status: Payload<'forms:set-status'>['status'], day = sentDate) =>
    at(day, '08:20', () => ask('forms:set-status', { formId, studentId, status }));

  const everybody = classes.flatMap(({ children }) => children);
  if (sample.size === 'measuring') {
    if (dueDate < today) at(dueDate, '08:20', () => ask('forms:mark-all-returned', { formId }));
    for (const { id } of everybody) if (!random.chance(percent)) mark(id, 'outstanding', dueDate);
    return formId;
  }
  for (const [place, { id }] of everybody.entries()) {
    if (percent > 0 && place === 7) mark(id, 'excused');
    else if (percent > 0 && place === 19) mark(id, 'n/a');
    else if (random.chance(percent)) mark(id, 'returned', random.pick(returnedOn));
  }
  return formId;
}

/** Adds a form that no child needs to return after all, and one that was voided. */
function nobodysForm(sample: Sample): void {
  const { ask, days, today } = sample;
  const sent = days.at(-9) ?? today;
  const locker = send(sample, sent, today, { title: 'Locker key' }, 0);
  for (const { studentId } of ask('forms:roster', { formId: locker }).roster)
    ask('forms:set-status', { formId: locker, studentId, status: 'n/a' });
  const formId = send(sample, sent, today, { title: 'Swimming' }, 0);
  ask('forms:void', { formId, reason: 'The pool is closed until spring.' });
}
