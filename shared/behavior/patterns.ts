import { byLocale } from '../text/order';
import { toLocalIso } from '../time';
import type { BehaviorKind, BehaviorSeverity } from './kinds';

/*
 * Counts entries by category, severity, time and place, never by child. The time is that of the event, not when the entry
 * was written.
 */

/** The fields of an entry that are needed to count it. */
export interface CountedEntry {
  severity: BehaviorSeverity | null;
  categoryId: string | null;
  categoryName: string;
  location: string | null;
  sectionId: string | null;
  occurredAt: string;
  voided: boolean;
}

export interface PatternEntry extends CountedEntry {
  id: string;
  kind: BehaviorKind;
  recordedAt: string;
  studentIds: string[];
}

export interface PatternBucket {
  key: string;
  label: string;
  count: number;
}

export interface PatternCounts {
  total: number;
  byCategory: PatternBucket[];
  byTimeOfDay: PatternBucket[];
  byDayOfWeek: PatternBucket[];
  byLocation: PatternBucket[];
  bySeverity: PatternBucket[];
}

export interface SectionPatterns {
  /** Null for events outside of all classes. */
  sectionId: string | null;
  label: string;
  counts: PatternCounts;
}

export interface PatternComparison {
  recent: PatternCounts;
  prior: PatternCounts;
  delta: number;
  recentFrom: string;
  priorFrom: string;
}

/** Shown in place of a class name for events outside of all classes. */
export const UNASSIGNED_LABEL = 'Unassigned (recess, hallway)';

type Name = Omit<PatternBucket, 'count'>;

/** Each span starts where the one before it ends. `until` is an hour. */
const TIMES_OF_DAY: (Name & { until: number })[] = [
  { key: 'early', label: 'Before 9', until: 9 },
  { key: 'morning', label: '9–11', until: 11 },
  { key: 'late-morning', label: '11–1', until: 13 },
  { key: 'afternoon', label: '1–3', until: 15 },
  { key: 'late', label: 'After 3', until: 24 },
];

const WEEKDAYS: Name[] = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'].map(
  (label, day) => ({ key: String(day), label }),
);

/** Reads the text as local time. Returns undefined if it is not a time. */
function momentOf(stored: string): Date | undefined {
  const moment = new Date(stored);
  return Number.isNaN(moment.getTime()) ? undefined : moment;
}

const timeOfDay = ({ occurredAt }: CountedEntry): Name | undefined => {
  const hour = momentOf(occurredAt)?.getHours();
  return hour === undefined ? undefined : TIMES_OF_DAY.find(({ until }) => hour < until);
};

const dayOfWeek = ({ occurredAt }: CountedEntry): Name | undefined =>
  WEEKDAYS[momentOf(occurredAt)?.getDay() ?? -1];

const category = ({ categoryId, categoryName }: CountedEntry): Name =>
  categoryId === null
    ? { key: 'uncategorised', label: 'Uncategorised' }
    : { key: categoryId, label: categoryName };

const place = ({ location }: CountedEntry): Name =>
  location ? { key: location, label: location } : { key: 'unrecorded', label: 'Not recorded' };

const severity = (entry: CountedEntry): Name | undefined =>
  entry.severity ? { key: entry.severity, label: entry.severity } : undefined;

function bucketsOf(
  entries: readonly CountedEntry[],
  nameOf: (entry: CountedEntry) => Name | undefined,
): PatternBucket[] {
  const buckets = new Map<string, PatternBucket>();
  for (const entry of entries) {
    const name = nameOf(entry);
    if (!name) continue;
    const bucket = buckets.get(name.key) ?? { key: name.key, label: name.label, count: 0 };
    bucket.count += 1;
    buckets.set(name.key, bucket);
  }
  return [...buckets.values()];
}

const mostFirst = (buckets: PatternBucket[]) =>
  buckets.sort((a, b) => b.count - a.count || byLocale(a.label, b.label));

const inOrder = (buckets: PatternBucket[], order: readonly Name[]) =>
  order.flatMap(({ key }) => buckets.filter((bucket) => bucket.key === key));

/** Voided entries are not counted. */
export function patternCounts(all: readonly CountedEntry[]): PatternCounts {
  const entries = all.filter(({ voided }) => !voided);
  return {
    total: entries.length,
    byCategory: mostFirst(bucketsOf(entries, category)),
    byTimeOfDay: inOrder(bucketsOf(entries, timeOfDay), TIMES_OF_DAY),
    byDayOfWeek: inOrder(bucketsOf(entries, dayOfWeek), WEEKDAYS),
    byLocation: mostFirst(bucketsOf(entries, place)),
    bySeverity: mostFirst(bucketsOf(entries, severity)),
  };
}

/** Sorted by class name. Events outside of all classes come last. */
export function groupBySection(
  entries: readonly CountedEntry[],
  classNames: ReadonlyMap<string, string>,
): SectionPatterns[] {
  return [...new Set(entries.map(({ sectionId }) => sectionId))]
    .map((sectionId) => ({
      sectionId,
      label: sectionId === null ? UNASSIGNED_LABEL : (classNames.get(sectionId) ?? 'Unknown class'),
      counts: patternCounts(entries.filter((entry) => entry.sectionId === sectionId)),
    }))
    .sort(
      (a, b) => Number(a.sectionId === null) - Number(b.sectionId === null) || byLocale(a.label, b.label),
    );
}

const THIRTY_DAYS = 30 * 86_400_000;

/** Compares the last 30 days with the 30 days before them. */
export function compareLast30(entries: readonly CountedEntry[], now = new Date()): PatternComparison {
  const recentFrom = new Date(now.getTime() - THIRTY_DAYS);
  const priorFrom = new Date(now.getTime() - 2 * THIRTY_DAYS);
  const between = (from: Date, until: Date) =>
    patternCounts(
      entries.filter(({ occurredAt }) => {
        const moment = momentOf(occurredAt);
        return moment !== undefined && from <= moment && moment < until;
      }),
    );
  const recent = between(recentFrom, now);
  const prior = between(priorFrom, recentFrom);
  return {
    recent,
    prior,
    delta: recent.total - prior.total,
    recentFrom: toLocalIso(recentFrom).slice(0, 10),
    priorFrom: toLocalIso(priorFrom).slice(0, 10),
  };
}

const HOUR = 3_600_000;

/** Returns 0 if the entry was written before the time of the event, or if one of the times is invalid. */
export function loggedHoursLater(occurredAt: string, recordedAt: string): number {
  const hours = (new Date(recordedAt).getTime() - new Date(occurredAt).getTime()) / HOUR;
  return Math.max(hours || 0, 0);
}

/** Returns a text such as "logged 3 hours later", or undefined if less than `threshold` hours have passed. */
export function loggedLaterBadge(occurredAt: string, recordedAt: string, threshold = 2): string | undefined {
  const hours = loggedHoursLater(occurredAt, recordedAt);
  if (hours < threshold) return undefined;
  if (hours < 24) return `logged ${Math.round(hours)} hours later`;
  const days = Math.round(hours / 24);
  return `logged ${days} ${days === 1 ? 'day' : 'days'} later`;
}
