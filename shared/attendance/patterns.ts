import { byText } from '../text/order';
import { weekdayName } from '../week';
import type { AttendanceDay } from './day';

/** Draws the teacher's attention to some dates, without a judgement or a score. */
export interface PatternFlag {
  kind: 'unexcused-cluster' | 'tardy-streak' | 'same-weekday';
  detail: string;
  dates: string[];
}

export const DEFAULT_PATTERN_OPTIONS = {
  /**
   * This many unexcused absences within `windowSize` days are a cluster. Only days on which the register was taken count.
   */
  unexcusedInWindow: 3,
  windowSize: 10,
  /** This many late arrivals in a row are a streak. Days on which the register was not taken are skipped. */
  tardyStreak: 3,
  sameWeekdayCount: 3,
};
type PatternOptions = typeof DEFAULT_PATTERN_OPTIONS;

export function patternFlags(
  days: readonly AttendanceDay[],
  options: Partial<PatternOptions> = {},
): PatternFlag[] {
  const limits = { ...DEFAULT_PATTERN_OPTIONS, ...options };
  const taken = days.filter((day) => day.taken).sort((a, b) => byText(a.date, b.date));
  return [...unexcusedCluster(taken, limits), ...tardyStreaks(taken, limits), ...sameWeekdays(taken, limits)];
}

const datesOf = (days: readonly AttendanceDay[]) => days.map(({ date }) => date);

/**
 * Checks every run of `windowSize` days, and returns only the first one with enough unexcused absences. If `days` has fewer
 * days, they are a single run.
 */
function unexcusedCluster(
  days: readonly AttendanceDay[],
  { windowSize, unexcusedInWindow }: PatternOptions,
): PatternFlag[] {
  for (let end = Math.min(windowSize, days.length); end <= days.length; end += 1) {
    const window = days.slice(Math.max(0, end - windowSize), end);
    const missed = window.filter(({ status, absence }) => status === 'absent' && !absence?.excused);
    if (missed.length < unexcusedInWindow) continue;
    const detail = `${missed.length} unexcused absences in ${window.length} taken days`;
    return [{ kind: 'unexcused-cluster', detail, dates: datesOf(missed) }];
  }
  return [];
}

function tardyStreaks(days: readonly AttendanceDay[], { tardyStreak }: PatternOptions): PatternFlag[] {
  const flags: PatternFlag[] = [];
  let run: string[] = [];
  for (const { tardy, date } of days) {
    run = tardy ? [...run, date] : [];
    if (run.length < tardyStreak) continue;
    flags.push({ kind: 'tardy-streak', detail: `late ${run.length} taken days in a row`, dates: run });
    run = [];
  }
  return flags;
}

function sameWeekdays(days: readonly AttendanceDay[], { sameWeekdayCount }: PatternOptions): PatternFlag[] {
  const missed = new Map<string, string[]>();
  for (const { status, date } of days) {
    if (status !== 'absent') continue;
    const weekday = weekdayName(date);
    missed.set(weekday, [...(missed.get(weekday) ?? []), date]);
  }
  return [...missed]
    .filter(([, dates]) => dates.length >= sameWeekdayCount)
    .map(([weekday, dates]) => ({
      kind: 'same-weekday',
      detail: `${dates.length} absences on a ${weekday}`,
      dates,
    }));
}
