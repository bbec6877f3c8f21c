import { mentionToken } from '#shared/behavior/peer-refs';
import type { Payload } from '#shared/ipc/contract';
import type { Child, Sample } from './sample';

type Draft = Payload<'behavior:create'>['entry'];
type Words = Pick<Draft, 'narrative' | 'actionTaken'>;

const PLACES = ['Hallway', 'Cafeteria', 'Playground', 'Room 12'];

/** Each function returns the texts of an entry. `other` is the token for another child (`mentionToken`). */
const INCIDENTS: ((other: string) => Words)[] = [
  () => ({
    narrative: 'Called out during the read-aloud, four times after a reminder.',
    actionTaken: 'Moved to the front table.',
  }),
  (other) => ({
    narrative: `Took the ball from ${other} at recess and would not give it back.`,
    actionTaken: 'Talked it over with both. They wrote down what to do next time.',
  }),
  (other) => ({ narrative: `Pushed ${other} in the line for lunch.` }),
  () => ({ narrative: 'Left the worksheet blank and said it was too easy.' }),
];
const KINDNESSES: ((other: string) => Words)[] = [
  (other) => ({ narrative: `Sat with ${other}, who was alone at lunch.` }),
  () => ({ narrative: 'Worked on the fractions page until it was right, without being asked.' }),
  () => ({ narrative: 'Tidied the whole reading corner.' }),
];

/**
 * Adds two or three entries a week to each class. Many are about the same child, so that one profile has a long list. In the
 * `looking` sample, each class also gets unusual entries.
 */
export function behavior(sample: Sample): void {
  const { ask, at, random, classes, days, year, size } = sample;
  const categories = ask('behavior:categories', { yearId: year.id }).categories;
  for (const { id: sectionId, children } of classes) {
    const often = children[12] ?? (children[0] as Child);
    for (const day of days) {
      if (!random.chance(size === 'looking' ? 60 : 40)) continue;
      const kind = random.chance(45) ? 'positive' : 'incident';
      const isOutside = random.chance(35);
      const child = random.chance(30) ? often : random.pick(children);
      const other = random.pick(children.filter((each) => each !== child));
      const words = random.pick(kind === 'positive' ? KINDNESSES : INCIDENTS)(mentionToken(other.id));
      at(day, `${random.whole(10, 14)}:${random.whole(10, 59)}`, () =>
        ask('behavior:create', {
          entry: {
            yearId: year.id,
            kind,
            categoryId: random.pick(categories.filter((category) => category.kind === kind)).id,
            ...(kind === 'incident' && { severity: random.pick(['minor', 'minor', 'minor', 'major']) }),
            ...(isOutside ? { location: random.pick(PLACES) } : { sectionId }),
            occurredAt: `${day}T${random.pick(['08:40', '09:30', '10:05'])}:00`,
            ...words,
            students: [
              {
                studentId: child.id,
                ...(random.chance(30) && { parentContacted: true }),
                ...(random.chance(15) && { followUpDate: random.pick(sample.daysAhead.slice(0, 5)) }),
              },
            ],
          },
        }),
      );
    }
    if (size === 'looking') addOddOnes(sample, often, children);
  }
}

/** Adds a late and corrected entry about two children, one with a child's name typed out, and a voided one. */
function addOddOnes({ ask, at, days, year }: Sample, child: Child, children: Child[]): void {
  const [day = '', next = day] = days.slice(-3);
  const [first, second] = children as [Child, Child];
  const create = (entry: Partial<Draft>) => {
    const reply = ask('behavior:create', {
      entry: {
        yearId: year.id,
        kind: 'incident',
        severity: 'major',
        students: [{ studentId: child.id }],
        ...entry,
      },
    });
    return reply.needsConversion ? '' : reply.entry.id;
  };
  at(next, '15:20', () => {
    const entryId = create({
      severity: 'office-referral',
      location: 'Stairs beside the gym',
      narrative: `Shouted at ${mentionToken(first.id)} on the stairs, then threw a water bottle.\nIt hit the railing. Nobody was hurt, but several younger children saw it and two of them cried.`,
      actionTaken: 'Walked to the office together. Both families were called before the end of the day.',
      students: [
        { studentId: child.id, involvementNote: 'Said he was sorry on his own.', parentContacted: true },
        { studentId: second.id, involvementNote: `Had called ${mentionToken(child.id)} names before.` },
      ],
    });
    ask('behavior:edit-fields', {
      entryId,
      occurredAt: `${day}T11:35:00`,
      note: 'It happened the day before.',
    });
    ask('behavior:edit-text', {
      entryId,
      field: 'narrative',
      body: `Shouted at ${mentionToken(first.id)} on the stairs beside the gym, then threw a water bottle.\nIt hit the railing. Nobody was hurt, but several younger children saw it and two of them cried.`,
    });
  });
  at(next, '12:15', () => {
    create({ narrative: `Would not share the tablet with ${first.first_name}.`, acceptUnresolved: true });
    const entryId = create({ narrative: 'Ran across the parking lot.' });
    ask('behavior:void', { entryId, reason: 'It was a child of another class' });
  });
}
