import { addDays } from '#shared/time';
import { manyNames } from './names';
import type { Child, Sample } from './sample';

const CHILDREN = { looking: 28, measuring: 35 };

export function roster(sample: Sample): void {
  const { size, classes, random, at, days } = sample;
  const [firstDay = ''] = days;
  const names = manyNames(classes.length * CHILDREN[size]);
  at(addDays(firstDay, -7), '10:00', () => {
    for (const room of classes)
      room.children = importList(sample, room.id, names.splice(0, CHILDREN[size]), firstDay);
  });
  const everybody = classes.flatMap((room) => room.children);
  addHealth(sample, everybody);
  for (const child of everybody)
    for (const day of size === 'looking' ? random.some(days, random.whole(0, 3)) : random.some(days, 5))
      addNote(sample, child, day);
  if (size === 'looking') {
    addMoves(sample);
    addDuplicate(sample, everybody);
  }
}

function importList(
  { ask, year, random, today }: Sample,
  sectionId: string,
  names: ReturnType<typeof manyNames>,
  joinDate: string,
): Child[] {
  const born = Number(joinDate.slice(0, 4)) - 10;
  const candidates = names.map(([first_name, last_name, preferred_name], child) => ({
    first_name,
    last_name,
    preferred_name,
    // The third child of a class has a birthday tomorrow.
    date_of_birth:
      child === 2 ? `${born}${addDays(today, 1).slice(4)}` : addDays(`${born}-09-01`, random.whole(0, 364)),
    school_id: String(random.whole(100_000, 999_999)),
  }));
  const list = { yearId: year.id, sectionId, joinDate, candidates, totalRows: candidates.length };
  const { created } = ask('import:commit', { ...list, sourceKind: 'csv', sourceLabel: 'class-list.csv' });
  return created.map((id, child) => {
    const { first_name = '', last_name = '' } = candidates[child] ?? {};
    return { id, first_name, last_name };
  });
}

const HEALTH = [
  {
    flag_type: 'allergy',
    description: 'Peanuts and tree nuts',
    action: 'EpiPen in the red pouch by the door, then 911, then the office',
    severity: 'critical',
  },
  { flag_type: 'condition', description: 'Asthma', action: 'Inhaler before running', severity: 'caution' },
  {
    flag_type: 'emergency-plan',
    description: 'Type 1 diabetes: low sugar shows as shaking, sweating or a sudden bad mood',
    action: 'Juice box at once, then the nurse. Never let them walk there alone.',
    severity: 'critical',
  },
  { flag_type: 'medication', description: 'Takes medicine at lunch, at the nurse’s', severity: 'info' },
  { flag_type: 'other', description: 'Wears glasses for the board', severity: 'info' },
] as const;

function addHealth({ ask, at, days, random }: Sample, children: Child[]): void {
  const chosen = random.some(children, Math.ceil(children.length / 5));
  for (const [index, { id }] of chosen.entries()) {
    const flag = HEALTH[index % HEALTH.length];
    if (flag) at(days[0] ?? '', '07:40', () => ask('health:add', { studentId: id, ...flag }));
  }
}

const NOTES = [
  'Read aloud to the class for the first time and was proud of it.',
  'Asked for help with long division. Sat with me at recess, and it clicked with the second example.',
  'Quiet today.',
  'Finished early and helped at the next table without being asked.',
  'Left the reading log at home again. We agreed that it stays in the backpack, in the front pocket, and that I look for it there each Monday until it has become a habit.',
  'Lovely question about why the moon can be seen in the daytime.',
];

function addNote({ ask, at, random, year }: Sample, { id }: Child, day: string): void {
  const kind = random.chance(20) ? 'private' : 'observation';
  at(day, '15:20', () =>
    ask('note:add', { studentId: id, yearId: year.id, body: random.pick(NOTES), kind, notedOn: day }),
  );
}

/** Adds a child who moves away after three weeks. */
function addMoves({ ask, at, days, year, classes }: Sample): void {
  const [room] = classes;
  if (!room) return;
  const place = { yearId: year.id, sectionId: room.id };
  const moved = at(days[0] ?? '', '08:10', () =>
    ask('student:create', { first_name: 'Tomás', last_name: 'Ibáñez', joinDate: days[0], ...place }),
  );
  at(days[15] ?? '', '16:00', () =>
    ask('student:void', { studentId: moved.id, reason: 'The family has moved to Oregon.' }),
  );
}

/** Adds a second record of one child, under the name on the passport. After a week, the teacher merges the two. */
function addDuplicate({ ask, at, days, year, classes }: Sample, children: Child[]): void {
  const [room] = classes;
  const child = children[5];
  if (!room || !child) return;
  const place = { yearId: year.id, sectionId: room.id, joinDate: days[1] };
  const twin = at(days[1] ?? '', '08:15', () =>
    ask('student:create', { first_name: `${child.first_name} María`, last_name: child.last_name, ...place }),
  );
  at(days[4] ?? '', '15:25', () => {
    const body = 'Knows every bird on the poster.';
    const note = ask('note:add', { studentId: twin.id, yearId: year.id, body, notedOn: days[4] });
    ask('note:edit', { noteId: note.id, body: `${body} Wants to bring a feather.` });
  });
  at(days[6] ?? '', '16:05', () =>
    ask('merge:apply', { survivorId: child.id, mergedId: twin.id, confirmed: true }),
  );
}
