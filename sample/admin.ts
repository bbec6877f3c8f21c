import type { Payload } from '#shared/ipc/contract';
import { addDays } from '#shared/time';
import type { Child, Sample } from './sample';

/** Adds to-dos, money collections and hours of professional development. */
export function admin(sample: Sample): void {
  const { days, daysAhead, classes, size } = sample;
  addHours(sample);
  const dues = size === 'looking' ? [days.at(-6), daysAhead[6]] : days.filter((_, day) => day % 30 === 25);
  for (const [place, dueDate = ''] of dues.entries())
    for (const { id, name, children } of classes) {
      const trip = size === 'looking' ? (TRIPS[place] ?? '') : `${TRIPS[place % TRIPS.length]}, ${name}`;
      collect(sample, { name: trip, dueDate, sectionIds: [id] }, children);
    }
  addTodos(sample);
}

const TRIPS = [
  'Bus to the harvest farm',
  'Field trip – Science Centre, with lunch at the museum and the planetarium show',
  'Recorders for music class',
];

type Entry = Omit<Payload<'money:add-entry'>, 'collectionId' | 'date'>;

/** Adds a money collection. Most families have paid, by every method. When it is due, the teacher deposits the money. */
function collect(
  { ask, at, random, year, days, today }: Sample,
  collection: Pick<Payload<'money:create-collection'>, 'name' | 'dueDate' | 'sectionIds'>,
  children: Child[],
): void {
  const { dueDate } = collection;
  const amountCents = 100 * random.whole(6, 24) + 50;
  const open = days.findLast((day) => day <= addDays(dueDate, -14)) ?? today;
  const { id: collectionId } = at(open, '08:10', () =>
    ask('money:create-collection', { yearId: year.id, ...collection, amountCents }),
  ).collection;
  const paidOn = days.filter((day) => day >= open && day <= addDays(dueDate, 3));
  const add = (entry: Entry, date = random.pick(paidOn)) =>
    at(date, '08:25', () => ask('money:add-entry', { collectionId, date, ...entry })).entry.id;
  const pay = (studentId: string, cents = amountCents) => {
    const method = random.pick(['cash', 'check', 'online', 'online'] as const);
    const checkNumber = method === 'check' && { checkNumber: String(random.whole(101, 4890)) };
    return add({ studentId, kind: 'payment', amountCents: cents, method, ...checkNumber });
  };

  const isOver = dueDate < today;
  for (const [place, { id: studentId }] of children.entries()) {
    const reason = (text: string) => ({ studentId, reason: text });
    if (place === 2) {
      add({ ...reason('Covered by the parents’ association'), kind: 'waiver', amountCents });
    } else if (place === 4) {
      const refundsPaymentId = pay(studentId, amountCents * 2);
      add({ ...reason('Paid twice'), kind: 'refund', amountCents, refundsPaymentId }, paidOn.at(-1));
    } else if (place === 6) {
      const entryId = pay(studentId);
      ask('money:void-entry', { entryId, reason: 'entered in error' });
      pay(studentId, 500);
    } else if (place === 8) {
      add({ ...reason('Brings lunch from home'), kind: 'adjustment', amountCents: -250 });
    } else if (random.chance(isOver ? 92 : 55)) {
      pay(studentId, place === 10 ? amountCents + 100 : amountCents);
    }
  }
  if (isOver) at(dueDate, '15:40', () => ask('money:mark-deposited', { collectionId, depositedOn: dueDate }));
}

function addTodos({ ask, at, days, daysAhead, today, year, classes, size }: Sample): void {
  const yearId = year.id;
  const [firstDay = '', monday = firstDay] = days;
  const someone = classes[0]?.children[3]?.id ?? null;
  const add = (title: string, dueDate = today, more: Partial<Payload<'todo:create'>> = {}) =>
    ask('todo:create', { yearId, title, dueDate, ...more }).todo.id;

  at(firstDay, '16:30', () => {
    const labels = add('Order name labels');
    at(monday, '08:00', () => ask('todo:complete', { todoId: labels }));
    let weekly = add('Copy the spelling list', monday, { recurrence: 'weekly' });
    while (weekly) {
      const { todo, next } = ask('todo:complete', { todoId: weekly });
      weekly = next && todo && next.dueDate < addDays(today, -2) ? next.id : '';
    }
  });
  ask('todo:sweep', { yearId });
  if (size === 'measuring') {
    // The teacher completes her to-dos, but has not got to those of the last 20 days.
    for (const { id } of ask('todo:list', { yearId, asOf: addDays(today, -20), view: 'today' }).todos)
      ask('todo:complete', { todoId: id });
    return;
  }
  add('Call the museum about the bus', today, { priority: true });
  add('Ask for the glasses that were left at home', addDays(today, -2), { studentId: someone });
  add('Water the plants', today, { recurrence: 'weekly' });
  add(
    'Write the paragraph about our science week for the school newsletter, with two photos in which nobody can be recognised',
    daysAhead[2],
  );
  add('Book the computer room for November', daysAhead[12], { recurrence: 'monthly' });
}

const COURSES: [topic: string, category: string, provider: string, hours: number][] = [
  ['Reading in small groups', 'Workshop', 'Lakeside Regional Education Service', 300],
  ['First aid for teachers', 'Course', 'Red Cross', 650],
  ['Classroom routines', 'In-service', '', 150],
  [
    'Talking with families about assessment, attendance and support plans',
    'Conference',
    'State Reading Association',
    1225,
  ],
  ['', 'Self-directed', '', 75],
];

/** Adds hours in every school year, but targets only once, because a target does not belong to a school year. */
function addHours({ ask, at, days, random, year }: Sample): void {
  ask('pd:categories', {});
  const [certificate] = ask('files:search', { tag: 'pd' }).attachments;
  for (const [place, [topic, category, provider, hoursHundredths]] of COURSES.entries()) {
    const date = random.pick(days);
    const { id: entryId } = at(date, '17:00', () =>
      ask('pd:add-entry', { date, category, hoursHundredths, topic, provider, note: 'Sat near the door.' }),
    ).entry;
    if (place === 0 && certificate) ask('pd:attach-certificate', { entryId, attachmentId: certificate.id });
  }
  if (ask('pd:windows').windows.length > 0) return;
  const from = year.start_date;
  const years = (count: number) => `${Number(from.slice(0, 4)) + count}-06-30`;
  ask('pd:create-window', { label: 'District, each year', from, to: years(1), targetHundredths: 1800 });
  ask('pd:create-window', { label: 'License renewal: 90 hours', from, to: years(5), targetHundredths: 9000 });
}
