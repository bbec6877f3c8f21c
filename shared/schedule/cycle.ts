import { Refusal } from '../refusal';

export class CycleError extends Refusal {}

export interface CycleDay {
  id: string;
  label: string;
  /** Weekly: the weekday, 1 for Monday to 5 for Friday. Rotating: the place in the rotation, from 0. */
  ordinal: number;
}

export interface CycleDefinition {
  kind: 'weekly' | 'rotating';
  days: readonly CycleDay[];
  /** The first day of a rotation. */
  anchorDate?: string | null;
}

export interface CyclePosition {
  cycleDayId: string | null;
  position: number | null;
}

export const MAX_CYCLE_DAYS = 6;

const NO_CYCLE_DAY: CyclePosition = { cycleDayId: null, position: null };

/** Year, month and day of a civil date. Only the shape is tested. */
export function civilParts(date: string): [year: number, month: number, day: number] {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date);
  if (!match) throw new CycleError(`"${date}" is not a date (YYYY-MM-DD).`);
  return [Number(match[1]), Number(match[2]), Number(match[3])];
}

/** The year is padded too: dates are compared as text, and a half-typed year is below 1000. */
export function civilDate(year: number, month: number, day: number): string {
  const pad = (value: number, digits: number) => String(value).padStart(digits, '0');
  return `${pad(year, 4)}-${pad(month, 2)}-${pad(day, 2)}`;
}

export function daysInMonth(year: number, month: number): number {
  if (month === 2) return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0 ? 29 : 28;
  return [4, 6, 9, 11].includes(month) ? 30 : 31;
}

/** 0 for Sunday to 6 for Saturday, by Sakamoto's method: no clock or time zone can shift it. */
export function weekdayOf(date: string): number {
  const [civilYear, month, day] = civilParts(date);
  const offset = [0, 3, 2, 5, 0, 3, 5, 1, 4, 6, 2, 4][month - 1] ?? 0;
  const year = month < 3 ? civilYear - 1 : civilYear;
  const sum = year + Math.floor(year / 4) - Math.floor(year / 100) + Math.floor(year / 400) + offset + day;
  return ((sum % 7) + 7) % 7;
}

export function nextDate(date: string): string {
  const [year, month, day] = civilParts(date);
  if (day < daysInMonth(year, month)) return civilDate(year, month, day + 1);
  return month < 12 ? civilDate(year, month + 1, 1) : civilDate(year + 1, 1, 1);
}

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

/** The cycle day of every date from `from` to `to`. A rotation moves on only when a school day passes. */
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

/** Both ends included. */
export function* datesFrom(from: string, to: string): Generator<string> {
  let date = from;
  for (; date < to; date = nextDate(date)) yield date;
  if (date === to) yield date;
}
