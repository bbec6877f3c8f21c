import { CycleError, datesFrom, weekdayOf } from '../civil-date';

export interface CycleDay {
  id: string;
  label: string;
  /** Weekly: the weekday, 1 for Monday to 5 for Friday. Rotating: the place in the rotation, from 0. */
  ordinal: number;
}

export interface CycleDefinition {
  kind: 'weekly' | 'rotating';
  days: readonly CycleDay[];
  /** Only for a rotation: its first day. */
  anchorDate?: string | null;
}

export interface CyclePosition {
  cycleDayId: string | null;
  position: number | null;
}

export const MAX_CYCLE_DAYS = 6;

const NO_CYCLE_DAY: CyclePosition = { cycleDayId: null, position: null };

export function validateCycle(cycle: CycleDefinition): void {
  const { days } = cycle;
  if (days.length === 0) throw new CycleError('A cycle needs at least one day.');
  if (new Set(days.map((day) => day.id)).size !== days.length)
    throw new CycleError('Cycle days must have distinct ids.');
  const first = cycle.kind === 'rotating' ? 0 : 1;
  const ordinals = days.map((day) => day.ordinal).sort((a, b) => a - b);
  const consecutive = ordinals.every((ordinal, index) => ordinal === first + index);

  if (cycle.kind === 'rotating') {
    if (days.length > MAX_CYCLE_DAYS)
      throw new CycleError(`A rotating cycle runs at most ${MAX_CYCLE_DAYS} days.`);
    if (!cycle.anchorDate)
      throw new CycleError('A rotating cycle needs an anchor date — the first day of the rotation.');
    if (!consecutive) throw new CycleError('A rotating cycle must have ordinals 0..n-1, each exactly once.');
  } else {
    if (days.length !== 5) throw new CycleError('A weekly cycle has exactly five days, Monday to Friday.');
    if (!consecutive) throw new CycleError('A weekly cycle uses ordinals 1 (Monday) to 5 (Friday).');
  }
}

/** Returns the cycle day of every date from `from` to `to`. A rotation moves on only after a school day. */
export function mapCycleDays(
  cycle: CycleDefinition,
  from: string,
  to: string,
  isSchoolDay: (date: string) => boolean,
): Map<string, CyclePosition> {
  validateCycle(cycle);
  const idOf = new Map(cycle.days.map((day) => [day.ordinal, day.id]));
  const positions = new Map<string, CyclePosition>();

  if (cycle.kind !== 'rotating') {
    for (const date of datesFrom(from, to)) {
      const weekday = weekdayOf(date);
      positions.set(
        date,
        isSchoolDay(date) ? { cycleDayId: idOf.get(weekday) ?? null, position: weekday } : NO_CYCLE_DAY,
      );
    }
    return positions;
  }

  const anchor = cycle.anchorDate as string;
  for (const date of datesFrom(from, to)) {
    if (date >= anchor) break;
    positions.set(date, NO_CYCLE_DAY);
  }
  let schoolDays = 0;
  for (const date of datesFrom(anchor, to)) {
    const school = isSchoolDay(date);
    if (date >= from) {
      const cycleDayId = idOf.get(schoolDays % cycle.days.length) ?? null;
      positions.set(date, school ? { cycleDayId, position: schoolDays } : NO_CYCLE_DAY);
    }
    if (school) schoolDays += 1;
  }
  return positions;
}

export function cycleDayFor(
  cycle: CycleDefinition,
  date: string,
  isSchoolDay: (date: string) => boolean,
): CyclePosition {
  return mapCycleDays(cycle, date, date, isSchoolDay).get(date) ?? NO_CYCLE_DAY;
}
