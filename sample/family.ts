import type { Payload } from '#shared/ipc/contract';
import { addDays } from '#shared/time';
import type { Child, Sample } from './sample';

/** Adds the adults of each child, the way home, and the contacts with the families so far. */
export function family(sample: Sample): void {
  const { at, days, classes } = sample;
  const [firstDay = ''] = days;
  const guardians = new Map<string, string>();
  at(firstDay, '16:00', () => {
    for (const { children } of classes)
      for (const [place, child] of children.entries()) {
        guardians.set(child.id, addPeople(sample, child, place));
        addWayHome(sample, child, place);
      }
  });
  for (const { children } of classes) {
    addTroubles(sample, children);
    addContacts(sample, children, guardians);
    addCorrection(sample, children);
  }
}

const FIRST_NAMES = [
  'Rosa',
  'Thomas',
  'Inés',
  'Wei',
  'Oluwaseun',
  'Marguerite-Hélène',
  'Bo',
  'Samira',
  'Józef',
];
const RELATIONSHIPS = ['mother', 'father', 'stepfather', 'grandmother'];
const LANGUAGES = ['Spanish', 'Mandarin', 'Arabic', 'Polish'];

/** Returns the id of the adult who is called first. */
function addPeople({ ask, random, year }: Sample, child: Child, place: number): string {
  const studentId = child.id;
  const from = year.start_date;
  const number = () => `(555) 01${random.whole(0, 9)}-${random.whole(1000, 9999)}`;
  const ids = random.some(FIRST_NAMES, place % 5 === 0 ? 1 : 2).map((name, index) => {
    const { adult } = ask('family:create-adult', {
      studentId,
      kind: 'guardian',
      name: `${name} ${child.last_name}`,
      relationship: RELATIONSHIPS[(place + index) % RELATIONSHIPS.length],
      email: random.chance(70) ? `family${place}.${index}@example.org` : null,
      preferredLanguage: random.chance(15) ? random.pick(LANGUAGES) : null,
      priority: index + 1,
      livesWith: index === 0 || random.chance(60),
    });
    ask('family:set-phone', { adultId: adult.id, label: 'mobile', number: number() });
    if (random.chance(40)) ask('family:set-phone', { adultId: adult.id, label: 'work', number: number() });
    ask('family:set-pickup', { studentId, adultId: adult.id, status: 'authorized', from });
    return adult.id;
  });
  if (random.chance(30)) {
    const { adult } = ask('family:create-adult', {
      studentId,
      kind: 'other',
      name: `${random.pick(FIRST_NAMES)} Whitfield`,
      relationship: 'neighbour',
      priority: 3,
    });
    ask('family:set-phone', { adultId: adult.id, label: 'home', number: number() });
    ask('family:set-pickup', { studentId, adultId: adult.id, status: 'authorized', from });
  }
  ask('family:set-medical', { studentId, kind: 'doctor', name: 'Dr. Amara Lindqvist', phone: number() });
  if (random.chance(60))
    ask('family:set-medical', {
      studentId,
      kind: 'insurance',
      name: 'Lakeside Family Health',
      policyNumber: `LFH-${random.whole(100_000, 999_999)}`,
    });
  return ids[0] ?? '';
}

const SCHOOL_WEEK = [1, 2, 3, 4, 5];

/** Most children go home the same way every day. For some it depends on the weekday or on the week, or is not known. */
function addWayHome({ ask, random, year }: Sample, { id: studentId }: Child, place: number): void {
  const set = (pattern: Omit<Payload<'family:set-pattern'>, 'studentId' | 'yearId'>) =>
    ask('family:set-pattern', { studentId, yearId: year.id, ...pattern });
  const bus = { method: 'bus', detail: String(random.whole(2, 19)) } as const;
  if (place % 7 === 3) {
    set({
      kind: 'per-weekday',
      slots: SCHOOL_WEEK.map((weekday) => ({
        weekday,
        ...(weekday % 2 ? bus : { method: 'after-care', detail: 'Art room' }),
      })),
    });
  } else if (place % 7 === 4) {
    set({
      kind: 'alternating',
      anchorDate: year.start_date,
      slots: SCHOOL_WEEK.flatMap((weekday) => [
        { weekday, week: 'A' as const, ...bus },
        { weekday, week: 'B' as const, method: 'pickup' as const, detail: 'Father' },
      ]),
    });
  } else if (place % 7 !== 5) {
    set({ kind: 'uniform', slots: [{ weekday: 0, ...(random.chance(60) ? bus : { method: 'walker' }) }] });
  }
}

/** Adds an adult who must not pick up a child, one who must not from next week on, and two changes for today. */
function addTroubles({ ask, at, days, today, year }: Sample, children: Child[]): void {
  const [barred, soonBarred, changed, cancelled] = [children[1], children[7], children[2], children[9]];
  if (!barred || !soonBarred || !changed || !cancelled) return;
  const addBan = (studentId: string, name: string, from: string) => {
    const { adult } = ask('family:create-adult', { studentId, kind: 'other', name, relationship: 'uncle' });
    ask('family:set-pickup', {
      studentId,
      adultId: adult.id,
      status: 'not-authorized',
      from,
      note: 'Order of the family court, copy in the office.',
    });
  };
  at(days.at(-8) ?? today, '08:05', () => {
    addBan(barred.id, 'Gregory Vance', days.at(-8) ?? today);
    addBan(soonBarred.id, 'Dale Pruitt', addDays(today, 5));
    ask('family:add-note', {
      studentId: barred.id,
      body: 'Both parents share custody. The uncle may have no contact.',
      severity: 'critical',
      isCustody: true,
    });
  });
  at(today, '08:20', () => {
    const day = { yearId: year.id, date: today };
    ask('family:set-override', {
      ...day,
      studentId: changed.id,
      method: 'pickup',
      detail: 'Grandmother',
      authorizedBy: 'mother, by phone',
    });
    ask('family:set-override', { ...day, studentId: cancelled.id, method: null });
  });
}

const SUMMARIES = [
  'Reads with much more confidence, and asked to take a second book home.',
  'Three pieces of homework are open. We agreed on a quiet half hour after supper.',
  'Has seemed tired. They will look at bedtimes, and I at who sits nearby.',
  'Helped a new child through the first week without being asked.',
];

/** Corrects one contact entry: the teacher has looked up the title of the book. */
function addCorrection({ ask, at, today }: Sample, children: Child[]): void {
  const entries = children.flatMap(({ id }) => ask('family:contacts', { studentId: id }).entries);
  const entry = entries.find(({ summary }) => summary === SUMMARIES[0]);
  if (!entry) return;
  const summary = `${entry.summary} “Hatchet” it was.`;
  at(today, '07:45', () =>
    ask('family:correct-contact', { entryId: entry.id, summary, reason: 'The title' }),
  );
}

function addContacts(
  { ask, at, random, days, year, size }: Sample,
  children: Child[],
  guardians: Map<string, string>,
): void {
  const yearId = year.id;
  const welcome = days[2];
  if (welcome)
    at(welcome, '15:45', () =>
      ask('family:log-contact', {
        yearId,
        studentIds: children.map(({ id }) => id),
        method: 'note-home',
        direction: 'out',
        tone: 'neutral',
        commonNote: 'Welcome letter with the dates of the year.',
      }),
    );
  for (const { id } of children) {
    // For one family in six, the welcome letter is the only contact.
    if (random.chance(16)) continue;
    for (const day of random.some(days, size === 'looking' ? random.whole(1, 3) : 8))
      at(day, '15:50', () =>
        ask('family:log-contact', {
          yearId,
          studentIds: [id],
          method: random.pick(['call', 'email', 'in-person']),
          direction: random.chance(75) ? 'out' : 'in',
          tone: random.pick(['positive', 'neutral', 'concern']),
          perStudent: {
            [id]: {
              summary: random.pick(SUMMARIES),
              topics: [random.pick(['academic', 'behavior', 'positive'])],
              recipientIds: [guardians.get(id) ?? ''],
            },
          },
        }),
      );
  }
}
