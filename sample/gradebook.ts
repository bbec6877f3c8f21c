import type { Sample, SampleClass } from './sample';

const CATEGORIES = [
  { name: 'Homework', weight: 2000, dropLowest: 1, points: 10 },
  { name: 'Quizzes', weight: 3000, dropLowest: 0, points: 20 },
  { name: 'Tests', weight: 5000, dropLowest: 0, points: 100 },
];

const TOPICS: Record<string, string[]> = {
  Math: [
    'Place value',
    'Rounding',
    'Multi-digit addition',
    'Long division',
    'Equivalent fractions',
    'Area and perimeter',
  ],
  ELA: [
    'Main idea',
    'Opinion letter',
    'Figurative language',
    'Book talk',
    'Past perfect tense',
    'Point of view',
  ],
  Science: [
    'Energy and motion',
    'Simple circuits',
    'Food webs',
    'Rocks and minerals',
    'Erosion',
    'Sound waves',
  ],
  'Social Studies': [
    'Map skills',
    'State symbols',
    'Regions of the country',
    'Local government',
    'Trade',
    'Immigration stories',
  ],
};

const SCHOOL_DAYS_APART = 4;
/** The categories of successive assignments, as indexes of `CATEGORIES`. */
const PATTERN = [0, 1, 0, 0, 2];

/** Adds an assignment to every subject every four school days. A child who does well in one subject does well in all. */
export function gradebook(sample: Sample): void {
  for (const room of sample.classes) {
    const ability = room.children.map(() => 0.6 + sample.random.next() * 0.38);
    for (const subject of room.subjects) fillSubject(sample, room, subject, ability);
  }
}

function fillSubject(
  { ask, at, random, year, periods, days }: Sample,
  { children }: SampleClass,
  { id: subjectId, name }: SampleClass['subjects'][number],
  ability: number[],
): void {
  const [first] = ask('grade:config', { subjectId }).config.categories;
  const categories = CATEGORIES.map(({ points, ...category }, index) => {
    if (index > 0 || !first) return { points, ...ask('grade:create-category', { subjectId, ...category }) };
    ask('grade:update-category', { categoryId: first.id, ...category });
    return { points, id: first.id, name: category.name };
  });
  const topics = TOPICS[name] ?? [name];

  days.forEach((day, index) => {
    if (index % SCHOOL_DAYS_APART !== 2) return;
    const column = Math.floor(index / SCHOOL_DAYS_APART);
    const category = categories[PATTERN[column % PATTERN.length] ?? 0];
    const period = periods.find(({ start_date, end_date }) => start_date <= day && day <= end_date);
    if (!category || !period) return;
    const dueDate = days[index + 3] ?? day;
    const { id: assignmentId } = at(day, '14:30', () =>
      ask('grade:create-assignment', {
        subjectId,
        gradingPeriodId: period.id,
        yearId: year.id,
        name: nameOf(
          topics[column % topics.length] ?? name,
          category.name,
          Math.floor(column / (topics.length * PATTERN.length)),
        ),
        categoryId: category.id,
        assignedDate: day,
        dueDate,
        pointsPossible: category.points * 100,
      }),
    );
    // The newest assignments are not handed in yet, so they have no scores.
    if (index + 3 >= days.length) return;
    const scores = children.map(({ id: studentId }, child) => {
      const cell = { assignmentId, studentId };
      if (random.chance(3)) return { ...cell, status: 'missing' as const };
      if (random.chance(1)) return { ...cell, status: 'excused' as const };
      const share = Math.min(1, (ability[child] ?? 0) + (random.next() - 0.5) * 0.25);
      return { ...cell, earned: Math.round(share * category.points) * 100, late: random.chance(5) };
    });
    at(dueDate, '16:10', () => ask('grade:set-scores', { scores }));
  });
}

function nameOf(topic: string, category: string, timesBefore: number): string {
  const kind = { Quizzes: 'quiz', Tests: 'test' }[category] ?? 'homework';
  return `${topic} ${kind}${timesBefore > 0 ? ` ${timesBefore + 1}` : ''}`;
}
