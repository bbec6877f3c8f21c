import { byLocale } from '../text/order';
import type { EventKind } from './kinds';

/** From one clock time up to, but not at, another. */
export interface TimeSpan {
  start: string;
  end: string;
}

export interface DayItem extends TimeSpan {
  id: string;
  label: string;
  /** Null for the teacher's whole day. */
  sectionId: string | null;
  location: string | null;
  source: 'block' | 'special';
  /** Of a block only. */
  subjectId?: string | null;
}

export interface DayEvent {
  id: string;
  title: string;
  kind: EventKind;
  /** Both are null for an event of the whole day. */
  start: string | null;
  end: string | null;
  sectionId: string | null;
  date: string;
}

export interface ResolvedDay {
  date: string;
  standing: 'closed' | 'school-day' | 'no-timetable-yet';
  cycleDayId: string | null;
  cycleDayLabel: string | null;
  templateId: string | null;
  templateName: string | null;
  /** A one-off day chose the template. */
  overridden: boolean;
  items: DayItem[];
  events: Omit<DayEvent, 'date'>[];
}

/** Since midnight. */
export function minutesOf(time: string): number {
  const match = /^(\d{2}):(\d{2})$/.exec(time);
  if (!match) throw new Error(`"${time}" is not a time (HH:MM).`);
  return Number(match[1]) * 60 + Number(match[2]);
}

/** The clock time so many minutes after midnight: "15:45". */
export const toTime = (minutes: number): string =>
  [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':');

export function orderItems(items: readonly DayItem[]): DayItem[] {
  return items.toSorted(
    (a, b) =>
      minutesOf(a.start) - minutesOf(b.start) ||
      minutesOf(a.end) - minutesOf(b.end) ||
      byLocale(a.label, b.label),
  );
}

/** A class sees its own and those of the teacher's whole day; without a class, everything is seen. */
export function inScope<Item extends { sectionId: string | null }>(
  items: readonly Item[],
  sectionId?: string | null,
): Item[] {
  return items.filter((item) => !sectionId || !item.sectionId || item.sectionId === sectionId);
}

export interface NowNextResult {
  now: DayItem | null;
  /** It may begin before what is on now is over. */
  next: DayItem | null;
  minutesUntilNext: number | null;
  minutesLeftInNow: number | null;
}

/** It never looks past the end of the day, and between two lessons nothing is on. */
export function nowNext(items: readonly DayItem[], time: string): NowNextResult {
  const at = minutesOf(time);
  const ordered = orderItems(items);
  const now = ordered.find(({ start, end }) => minutesOf(start) <= at && at < minutesOf(end)) ?? null;
  const next = ordered.find(({ start }) => minutesOf(start) > at) ?? null;
  return {
    now,
    next,
    minutesUntilNext: next && minutesOf(next.start) - at,
    minutesLeftInNow: now && minutesOf(now.end) - at,
  };
}

/** For one class or, without one, for the teacher's whole day. */
export function nowNextForDay(day: ResolvedDay, time: string, sectionId?: string | null): NowNextResult {
  return nowNext(inScope(day.items, sectionId), time);
}
