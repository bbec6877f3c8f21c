import fc from 'fast-check';
import type { ScoreStatus, SubjectGradeConfig } from './math';

/**
 * Makes random gradebooks, and computes their grades in a second way: from the typed texts, without the program's own
 * arithmetic.
 */

interface TypedGradebook {
  config: SubjectGradeConfig;
  assignments: { id: string; categoryId: string | null; worth: string }[];
  /** One list per student, one entry per assignment: typed points, a status, or nothing. */
  students: (string | ScoreStatus | null)[][];
}

const typedNumber = fc.oneof(
  // Only a few values, so that often two ratios are equal, or a percent is exactly on the boundary of a band.
  fc.constantFrom('4', '5', '7.5', '8', '8.95', '9', '10', '17.99', '20', '100'),
  fc
    .integer({ min: 0, max: 100_000_000 })
    .map((n) => `${Math.floor(n / 100)}.${String(n % 100).padStart(2, '0')}`),
);

const STATUSES: ScoreStatus[] = ['missing', 'excused', 'not-assessed'];

export const gradebooks: fc.Arbitrary<TypedGradebook> = fc
  .array(
    fc.record({ weight: fc.integer({ min: 1, max: 10_000 }), dropLowest: fc.integer({ min: 0, max: 3 }) }),
    {
      maxLength: 4,
    },
  )
  .chain((categories) => {
    const ids = categories.map((_, index) => `category-${index}`);
    return fc
      .record({
        mode: fc.constantFrom('weighted-categories' as const, 'total-points' as const),
        missingCountsAsZero: fc.boolean(),
        columns: fc.array(
          fc.record({
            categoryId: fc.constantFrom(...ids, ...ids, null),
            worth: fc.oneof(
              { weight: 5, arbitrary: typedNumber },
              { weight: 1, arbitrary: fc.constant('0') },
            ),
          }),
          { maxLength: 12 },
        ),
      })
      .chain(({ mode, missingCountsAsZero, columns }) => {
        const cell = fc.oneof(
          { weight: 6, arbitrary: typedNumber },
          { weight: 1, arbitrary: fc.constant('0') },
          { weight: 2, arbitrary: fc.constantFrom(...STATUSES, null) },
        );
        const row = fc.array(cell, { minLength: columns.length, maxLength: columns.length });
        return fc.array(row, { minLength: 1, maxLength: 4 }).map((students) => ({
          config: {
            mode,
            missingCountsAsZero,
            categories: categories.map((category, index) => ({
              ...category,
              id: `category-${index}`,
              name: `Category ${index}`,
            })),
          },
          assignments: columns.map((column, index) => ({ id: `assignment-${index}`, ...column })),
          students,
        }));
      });
  });

/** Turns "7.5" into 750 by moving the decimal point in the text. */
const typedHundredths = (typed: string): number => {
  const [whole, decimals = ''] = typed.split('.');
  return Number(`${whole}${`${decimals}00`.slice(0, 2)}`);
};

interface Points {
  earned: bigint;
  worth: bigint;
}

/** Removes the lowest scores, one at a time. */
function forgive(scores: Points[], times: number): Points[] {
  const real = scores.filter((score) => score.worth > 0n);
  if (times === 0 || real.length < 2) return scores;
  const worst = real.reduce((a, b) => {
    const difference = b.earned * a.worth - a.earned * b.worth;
    return difference < 0n || (difference === 0n && b.worth > a.worth) ? b : a;
  });
  return forgive(
    scores.filter((score) => score !== worst),
    times - 1,
  );
}

const totals = (scores: Points[]): Points => ({
  earned: scores.reduce((all, score) => all + score.earned, 0n),
  worth: scores.reduce((all, score) => all + score.worth, 0n),
});

/** Returns what the teacher sees for one student on the percent-and-letter scale, such as "89.9 B", or "no grade". */
export function gradeByHand(
  { config, assignments }: TypedGradebook,
  row: TypedGradebook['students'][number],
) {
  const counted = (categoryId: string | null): Points[] =>
    assignments.flatMap((assignment, index) => {
      const cell = row[index] ?? null;
      if (assignment.categoryId !== categoryId || cell === null) return [];
      const worth = BigInt(typedHundredths(assignment.worth));
      if (cell === 'missing') return config.missingCountsAsZero ? [{ earned: 0n, worth }] : [];
      return STATUSES.includes(cell as ScoreStatus) ? [] : [{ earned: BigInt(typedHundredths(cell)), worth }];
    });
  const categories = config.categories.map(({ id, weight, dropLowest }) => ({
    weight: BigInt(weight),
    ...totals(forgive(counted(id), dropLowest)),
  }));

  let grade: Points;
  if (config.mode === 'total-points') {
    grade = totals([...categories, ...counted(null)]);
  } else {
    // All categories get a common denominator: the product of their possible points.
    const graded = categories.filter((category) => category.worth > 0n);
    const common = graded.reduce((all, category) => all * category.worth, 1n);
    grade = {
      earned: graded.reduce((all, { weight, earned, worth }) => all + (weight * earned * common) / worth, 0n),
      worth: graded.reduce((all, { weight }) => all + weight, 0n) * common,
    };
  }
  if (grade.worth === 0n) return 'no grade';

  // Rounds half up to a tenth of a percent: adds half a tenth, and cuts off the rest.
  const tenths = String((grade.earned * 2000n + grade.worth) / (grade.worth * 2n)).padStart(2, '0');
  const shown = `${tenths.slice(0, -1)}.${tenths.slice(-1)}`;
  const letter =
    shown.length > 4
      ? 'A'
      : ({ 9: 'A', 8: 'B', 7: 'C', 6: 'D' }[Number(shown.length === 4 ? shown[0] : 0)] ?? 'F');
  return `${shown} ${letter}`;
}
