import { weekIndex } from '#shared/groups/jobs';
import type { Child, Sample, SampleClass } from './sample';

/** Adds groups, rounds of the student picker, and class jobs. */
export function groups(sample: Sample): void {
  const [firstDay = ''] = sample.days;
  for (const room of sample.classes) {
    sample.at(firstDay, '14:30', () => setUp(sample, room));
    addGroupings(sample, room);
    addPickerRounds(sample, room);
    handOutJobs(sample, room);
  }
}

function setUp({ ask, random, days, daysAhead }: Sample, { id: sectionId, subjects, children }: SampleClass) {
  const [first, second, third, fourth, spared, shy] = random.some(children, 6);
  if (!first || !second || !third || !fourth || !spared || !shy) return;
  const pair = (a: Child, b: Child) => ({ sectionId, studentA: a.id, studentB: b.id });
  ask('groups:add-constraint', {
    ...pair(first, second),
    kind: 'keep-apart',
    note: 'They talk each other out of every task.',
  });
  ask('groups:add-constraint', { ...pair(second, third), kind: 'keep-apart' });
  ask('groups:add-constraint', {
    ...pair(third, fourth),
    kind: 'keep-together',
    note: 'Interprets for her until winter break.',
  });

  for (const subject of subjects.slice(0, 2))
    for (const { id: studentId } of random.some(children, children.length - 3))
      ask('groups:set-level-tag', {
        ...{ studentId, sectionId, subjectId: subject.id },
        level: random.pick([1, 2, 2, 3]),
      });

  const [from = ''] = days;
  ask('cold-call:add', {
    ...{ studentId: spared.id, sectionId, from, until: daysAhead[10] ?? null },
    note: 'Lost a grandparent. Ask quietly, at the desk.',
  });
  ask('cold-call:add', { studentId: shy.id, from });
}

const NAMES = ['Book clubs', 'Science stations'];

function addGroupings({ ask, at, random, days, size, year }: Sample, room: SampleClass) {
  const sectionId = room.id;
  for (const [index, date] of random.some(days, size === 'looking' ? 6 : 40).entries())
    at(date, '09:05', () => {
      const { set } = ask('groups:generate', {
        ...{ yearId: year.id, sectionId, date, mode: 'random', groupSize: 4 },
      });
      // Deals the children out again: the program's own groups are random, and the sample has to be the same each time.
      const here = shuffled(
        random,
        set.groups.flatMap(({ members }) => members.map(({ id }) => id)),
        room.children,
      );
      const groups = set.groups.map((_, group) => here.filter((_, at) => at % set.groups.length === group));
      ask('groups:adjust', { groupSetId: set.id, groups });
      const name = NAMES[index];
      if (name) ask('groups:name', { groupSetId: set.id, name });
    });
}

/** Each round continues where the last one ended, so that no child is called twice before all others had a turn. */
function addPickerRounds(
  { ask, at, random, days, size, year }: Sample,
  { id: sectionId, children }: SampleClass,
) {
  const inLine = shuffled(
    random,
    children.map(({ id }) => id),
    children,
  );
  for (const date of random.some(days, size === 'looking' ? 7 : 60))
    at(date, '11:20', () => {
      const { session } = ask('picker:start', { yearId: year.id, sectionId, date });
      const called = inLine.filter((id) => session.participants.includes(id)).slice(0, random.whole(3, 8));
      for (const studentId of called) {
        const outcome = random.chance(15) ? 'skipped' : 'picked';
        ask('picker:record', { sessionId: session.id, studentId, outcome });
        if (outcome === 'picked') inLine.push(...inLine.splice(inLine.indexOf(studentId), 1));
      }
    });
}

function handOutJobs({ ask, at, random, days, year }: Sample, { id: sectionId, children }: SampleClass) {
  const yearId = year.id;
  at(days[0] ?? '', '15:00', () => {
    ask('jobs:seed', { sectionId });
    ask('jobs:create', { sectionId, name: 'Homework folder' });
  });
  const weeks = new Map(days.map((date) => [weekIndex(year.start_date, date), date]));
  for (const [week, date] of weeks)
    at(date, '08:05', () => {
      const { assignments } = ask('jobs:assign-week', { yearId, sectionId, date, week });
      const [job] = assignments;
      if (job && week % 3 === 0)
        ask('jobs:set-assignment', {
          sectionId,
          week,
          jobId: job.jobId,
          studentId: random.pick(children).id,
        });
    });
}

/** Shuffles ids, in the same way for every sample. The ids are random, so it goes by the order of the class list. */
function shuffled(random: Sample['random'], ids: string[], children: Child[]): string[] {
  const place = new Map(children.map(({ id }) => [id, random.next()]));
  return ids.toSorted((a, b) => (place.get(a) ?? 0) - (place.get(b) ?? 0));
}
