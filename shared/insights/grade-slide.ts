import { compare, div, type Fraction, frac, sub, sum } from '../grades/fraction';
import type { Average } from '../grades/math';
import { formatPercentHundredths, proportionToDisplayedPercentHundredths } from '../grades/units';
import { buildCard, type FiredRule, type InsightCard } from './cards';

/**
 * Finds grades that fell since the last grading period, and scores that keep falling. The grades are those of the gradebook.
 */

/** In percentage points. */
export const SLIDE_POINTS = 8;
export const MIN_COUNTED_SCORES = 8;
export const ROLLING_WINDOW = 4;
export const REQUIRED_DECLINES = 3;

/** The grades of one child in one subject. */
export interface SubjectTrend {
  studentId: string;
  subjectId: string;
  subjectName: string;
  /** Null if `current` is the first grading period. */
  prior: PeriodSnapshot | null;
  current: PeriodSnapshot;
  /** The counted scores of the current period, sorted by due date. */
  sequence: readonly TrendPoint[];
}

export interface PeriodSnapshot {
  gradingPeriodId: string;
  label: string;
  startDate: string;
  endDate: string;
  grade: Average;
  countedScores: number;
  /** The ids of the categories with counted work, sorted. An empty id stands for work without a category. */
  categories: readonly string[];
}

export interface TrendPoint {
  date: string;
  /** 1 means full marks. */
  percent: Fraction;
}

export function gradeSlide(trend: SubjectTrend): InsightCard | undefined {
  return buildCard('grade-slide', trend.studentId, trend.subjectId, [
    periodDrop(trend),
    rollingDecline(trend),
  ]);
}

/**
 * Whether both periods have enough scores, in the same categories. If not, a lower grade may come from a change in the
 * gradebook.
 */
export const comparableForSlide = (prior: PeriodSnapshot, current: PeriodSnapshot): boolean =>
  [prior, current].every(
    ({ countedScores, grade }) => countedScores >= MIN_COUNTED_SCORES && grade.present,
  ) && prior.categories.join('|') === current.categories.join('|');

const percentOf = (proportion: Fraction) =>
  `${formatPercentHundredths(proportionToDisplayedPercentHundredths(proportion))}%`;

function periodDrop({ subjectName, prior, current }: SubjectTrend): FiredRule | undefined {
  if (!prior?.grade.present || !current.grade.present || !comparableForSlide(prior, current))
    return undefined;
  const drop = sub(prior.grade.value, current.grade.value);
  if (compare(drop, frac(SLIDE_POINTS, 100)) < 0) return undefined;
  const points = Math.round(proportionToDisplayedPercentHundredths(drop) / 100);
  const before = `${prior.label} ${percentOf(prior.grade.value)}`;
  const now = `${current.label} ${percentOf(current.grade.value)}`;
  return {
    rule: 'period-drop',
    severity: 'high',
    headline: `${subjectName} slid ${points} points`,
    math: `${before} → ${now} (${prior.countedScores} and ${current.countedScores} counted scores, same categories)`,
    from: prior.startDate,
    to: current.endDate,
  };
}

function rollingDecline({ subjectName, current, sequence }: SubjectTrend): FiredRule | undefined {
  if (current.countedScores < MIN_COUNTED_SCORES) return undefined;
  const means = rollingAverages(sequence);
  const declines = trailingDeclines(means);
  if (declines < REQUIRED_DECLINES) return undefined;
  const start = means.length - 1 - declines;
  const [highest, lowest] = [means[start], means.at(-1)] as [Fraction, Fraction];
  const [first, last] = [sequence[start], sequence.at(-1)] as [TrendPoint, TrendPoint];
  return {
    rule: 'rolling-decline',
    severity: 'medium',
    headline: `${subjectName} has fallen ${declines} marking sets running`,
    math: `Last-${ROLLING_WINDOW}-score average ${percentOf(highest)} → ${percentOf(lowest)} across ${declines + 1} windows ending ${last.date}`,
    from: first.date,
    to: last.date,
  };
}

/** Returns the mean of every `window` scores in a row. These means only show a trend: they are not grades. */
export function rollingAverages(points: readonly TrendPoint[], window = ROLLING_WINDOW): Fraction[] {
  const starts = points.slice(0, Math.max(0, points.length - window + 1));
  return starts.map((_, start) =>
    div(sum(points.slice(start, start + window).map(({ percent }) => percent)), frac(window)),
  );
}

/** Counts how many times in a row the values fell, up to the last value. */
export function trailingDeclines(values: readonly Fraction[]): number {
  const start = values.findLastIndex((value, index) => {
    const before = values[index - 1];
    return !before || compare(before, value) <= 0;
  });
  return values.length - 1 - start;
}
