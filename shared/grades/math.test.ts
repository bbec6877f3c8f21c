/*
 * Checks the grade rules in two ways. A property test compares the period grades of random
 * gradebooks with a second calculation, `gradeByHand`, and the other tests pin single rules to
 * small examples. Averages in those examples are mostly compared as reduced fractions, so no
 * rounding can hide a difference.
 */
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { frac, ONE, toString as text } from './fraction';
import {
  type Average,
  applyDropLowest,
  assignmentStats,
  categoryAverage,
  NO_AVERAGE,
  periodGrade,
  type ScoredAssignment,
  type ScoreStatus,
  schoolDaysBetween,
  yearToDate,
} from './math';
import { DEFAULT_LETTER_SCALE, renderGrade } from './scales';
import { gradeByHand, gradebooks } from './testing';
import { parseHundredths } from './units';

/** A cell such as [8, 10]: eight of ten points. */
function scored(
  [got, worth]: readonly [number | ScoreStatus | null, number],
  categoryId: string | null = 'a',
) {
  // A number becomes earned hundredths, so [8, 10] is 800 of 1000. A status or a blank leaves
  // `earned` null.
  const points = typeof got === 'number';
  return {
    assignment: { id: `${got} of ${worth}`, categoryId, pointsPossible: worth * 100 },
    score: { earned: points ? got * 100 : null, status: points ? null : got, late: false },
  } satisfies ScoredAssignment;
}

const exact = (average: Average) => (average.present ? text(average.value) : 'none');

describe('a period grade', () => {
  it('is what the same gradebook gives when worked out another way', () => {
    fc.assert(
      fc.property(gradebooks, (book) => {
        for (const row of book.students) {
          const cells = book.assignments.map(({ id, categoryId, worth }, index): ScoredAssignment => {
            const cell = row[index] ?? null;
            const typed = cell !== null && /\d/.test(cell);
            return {
              assignment: { id, categoryId, pointsPossible: parseHundredths(worth) },
              score: {
                earned: typed ? parseHundredths(cell) : null,
                status: typed ? null : (cell as ScoreStatus | null),
                late: false,
              },
            };
          });
          const { percentText, label, blank } = renderGrade(
            periodGrade(cells, book.config).grade,
            DEFAULT_LETTER_SCALE,
          );
          expect(blank ? 'no grade' : `${percentText} ${label}`).toBe(gradeByHand(book, row));
        }
      }),
      { numRuns: 2000 },
    );
  });

  const category = (id: string, weight: number) => ({ id, name: id, weight, dropLowest: 0 });
  const weighted = {
    mode: 'weighted-categories',
    missingCountsAsZero: true,
    categories: [category('homework', 4000), category('tests', 6000)],
  } as const;

  it('weighs the categories, and passes on the weight of one without scores', () => {
    const homework = scored([85, 100], 'homework');
    // 0.4 × 17/20 + 0.6 × 7/10 = 0.34 + 0.42 = 0.76, which is 19/25.
    const both = periodGrade([homework, scored([7, 10], 'tests')], weighted);
    expect(exact(both.grade)).toBe('19/25');

    // Excused work leaves the tests without an average, so homework carries the whole weight.
    const alone = periodGrade([homework, scored(['excused', 10], 'tests')], weighted);
    expect(exact(alone.grade)).toBe('17/20');
    expect([...alone.normalizedWeights]).toEqual([['homework', ONE]]);
    expect(alone.categories.map((result) => result.countedCount)).toEqual([1, 0]);
  });

  it('loses the extra credit of a category without other scores, unless points are pooled', () => {
    // Homework is 10 of 10, so 1. Tests has 3 points of 0 possible, which gives no ratio to weigh.
    // Pooled, the same cells make 13 of 10.
    const cells = [scored([9, 10], 'homework'), scored([1, 0], 'homework'), scored([3, 0], 'tests')];
    expect(exact(periodGrade(cells, weighted).grade)).toBe('1');
    const pooled = periodGrade(cells, { ...weighted, mode: 'total-points' });
    expect(exact(pooled.grade)).toBe('13/10');
    expect(pooled.normalizedWeights.size).toBe(0);
  });
});

describe('dropping the lowest', () => {
  it('drops the larger of two equal ratios and never extra credit', () => {
    // 5 of 10 ties with 10 of 20. Dropping the larger leaves 15 of 20, where dropping the smaller
    // would leave 20 of 30. The count of 4 includes the dropped score.
    const cells = [scored([8, 10]), scored([5, 10]), scored([10, 20]), scored([2, 0])];
    const result = categoryAverage(cells, { id: 'a', dropLowest: 1 }, true);
    expect([exact(result.average), result.countedCount, result.droppedCount]).toEqual(['3/4', 4, 1]);
  });

  it('always leaves one score that is worth points', () => {
    expect(applyDropLowest([scored([1, 10]), scored([2, 10])], 3).dropped).toHaveLength(1);
    // Extra credit does not serve as the score that must remain, so the only one worth points
    // stays.
    expect(applyDropLowest([scored([1, 10]), scored([2, 0]), scored([3, 0])], 2).dropped).toEqual([]);
  });

  it('forgives a missing score only where missing counts', () => {
    // Where missing counts, it is 0 of 10 and takes the drop, leaving 15 of 20. Otherwise it is
    // out beforehand, and the 6 is dropped instead.
    const cells = [scored(['missing', 10]), scored([6, 10]), scored([9, 10])];
    expect(exact(categoryAverage(cells, { id: 'a', dropLowest: 1 }, true).average)).toBe('3/4');
    expect(exact(categoryAverage(cells, { id: 'a', dropLowest: 1 }, false).average)).toBe('9/10');
  });

  it('ranks exactly where the products leave the safe integers', () => {
    // In hundredths, the cross products are 9,999,999,800,000,000 and 9,999,999,800,000,001.
    // Beyond 2^53 doubles would make them equal, and the tie rule would then drop the better
    // score, which is worth more points.
    const worse = scored([999_999.98, 999_999.99]);
    const better = scored([999_999.99, 1_000_000]);
    expect(applyDropLowest([better, worse], 1).dropped).toEqual([worse]);
  });
});

it('weighs every graded period the same in the year to date', () => {
  const grade = (percent: number): Average => ({ present: true, value: frac(percent, 100) });
  expect(exact(yearToDate([grade(90), NO_AVERAGE, grade(80), NO_AVERAGE]))).toBe('17/20');
  expect(yearToDate([NO_AVERAGE])).toEqual(NO_AVERAGE);
});

it('ages missing work in school days', () => {
  // With 2 and 3 March closed, one school day passes from the 1st to the 4th. A start after the
  // end gives 0, not a negative age.
  const closed = new Set(['2024-03-02', '2024-03-03']);
  const age = (from: string, to: string) => schoolDaysBetween(from, to, (date) => !closed.has(date));
  expect([
    age('2024-03-01', '2024-03-04'),
    age('2024-03-04', '2024-03-04'),
    age('2024-03-05', '2024-03-04'),
  ]).toEqual([1, 0, 0]);
});

describe('the statistics of a column', () => {
  const cells = (...values: (number | ScoreStatus | null)[]) =>
    values.map((value) => ({ assignmentId: 'quiz', ...scored([value, 1]).score }));
  const stats = (worth: number, missingCounts: boolean, ...values: (number | ScoreStatus | null)[]) => {
    // A zero for another assignment, which would pull down the average and the low if it were not
    // left out.
    const other = { assignmentId: 'other', earned: 0, status: null };
    const quiz = { id: 'quiz', points_possible: worth * 100 };
    const all = assignmentStats(quiz, [other, ...cells(...values)], missingCounts);
    return [
      all.countedCount,
      all.averagePercent,
      all.medianPercent,
      all.lowPercent,
      all.highPercent,
      all.missingCount,
    ];
  };

  // Percentages are in hundredths: 90, 75, 0 and 100 average 66.25, and their median lies halfway
  // between 75 and 90. In the halves row, 75 and 90.05 average 82.525, which goes up to 8253.
  // Extra credit has no percentages, but its missing score is still counted.
  it.each([
    ['missing counting', stats(10, true, 9, 7.5, 'missing', 'excused', 10), [4, 6625, 8250, 0, 10_000, 1]],
    [
      'missing left out',
      stats(10, false, 9, 7.5, 'missing', 'excused', 10),
      [3, 8833, 9000, 7500, 10_000, 1],
    ],
    ['halves going up', stats(20, true, 15, 18.01), [2, 8253, 8253, 7500, 9005, 0]],
    ['extra credit', stats(0, true, 3, 'missing'), [0, null, null, null, null, 1]],
    ['nothing counted', stats(10, true, 'excused', null), [0, null, null, null, null, 0]],
  ])('%s', (_, found, expected) => {
    expect(found).toEqual(expected);
  });
});
