import type { Sample } from './sample';

/** Interrupts each class about every other day. Every two weeks, the whole school loses some time. */
export function lostTime(sample: Sample): void {
  const { ask, random, classes, days, year, size } = sample;
  const { categories } = ask('losttime:categories', {});
  const oneOf = (...names: string[]) => random.pick(categories.filter(({ name }) => names.includes(name))).id;

  // Leaves out today, whose interruptions are still to come.
  for (const [index, day] of days.slice(0, -1).entries()) {
    for (const { id: sectionId } of classes) {
      if (!random.chance(50)) continue;
      const hour = random.pick(['09', '10', '13']);
      const minute = random.whole(10, 44);
      const times = [`${hour}:${minute}`, `${hour}:${minute + random.whole(1, 12)}`] as const;
      const short = oneOf('Intercom', 'Visitor at the door', 'Phone call', 'Technology', 'Behaviour');
      interrupt(sample, sectionId, day, times, short);
    }
    if (index % 10 !== 4) continue;
    const categoryId = oneOf('Assembly', 'Drill', 'Early dismissal or delay', 'Schedule change');
    const minutes = random.pick([20, 30, 45]);
    sample.at(day, '15:10', () => ask('losttime:add', { yearId: year.id, categoryId, date: day, minutes }));
  }
  if (size === 'looking') addOddOnes(sample);
}

function interrupt(
  { ask, at, year }: Sample,
  sectionId: string,
  day: string,
  [start, end]: readonly [string, string],
  categoryId: string,
): void {
  const { interruption } = at(day, start, () =>
    ask('live:start-interruption', { yearId: year.id, sectionId }),
  );
  at(day, end, () => ask('live:end-interruption', { interruptionId: interruption.id, categoryId }));
}

/** Adds an inactive category, one with a long name, a long note, a voided entry, and an interruption that ended at once. */
function addOddOnes(sample: Sample): void {
  const { ask, at, classes, days, year } = sample;
  const [day = ''] = days.slice(-8);
  const [sectionId = ''] = classes.map(({ id }) => id);
  at(day, '15:20', () => {
    const create = (name: string) => ask('losttime:create-category', { name }).category.id;
    const pictures = create('Picture day');
    const heating = create('Waiting for the heating to be repaired in the lower wing');
    const entry = { yearId: year.id, sectionId, date: day };
    ask('losttime:add', { ...entry, categoryId: pictures, minutes: 35 });
    ask('losttime:update-category', { categoryId: pictures, active: false });

    const note =
      'Moved to the library with two other classes. There were not enough chairs, and the books stayed behind in the room that we could not use.';
    ask('losttime:add', { ...entry, categoryId: heating, minutes: 95, note });
    const { id: entryId } = ask('losttime:add', { ...entry, categoryId: heating, minutes: 95 }).entry;
    ask('losttime:void', { entryId, reason: 'Entered twice' });
  });
  const [other = { id: '' }] = ask('losttime:categories', {}).categories;
  interrupt(sample, sectionId, day, ['11:05', '11:05'], other.id);
}
