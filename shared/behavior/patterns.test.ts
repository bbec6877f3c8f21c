import { expect, it, test } from 'vitest';
import {
  compareLast30,
  groupBySection,
  loggedLaterBadge,
  type PatternEntry,
  patternCounts,
} from './patterns';

const happened = (occurredAt: string, also: Partial<PatternEntry> = {}): PatternEntry => ({
  id: occurredAt,
  kind: 'incident',
  severity: null,
  categoryId: null,
  categoryName: '',
  location: null,
  sectionId: null,
  occurredAt,
  recordedAt: occurredAt,
  studentIds: [],
  voided: false,
  ...also,
});
const read = (buckets: { label: string; count: number }[]) =>
  buckets.map(({ label, count }) => `${label} ${count}`);

it('counts by what, when and where, and leaves out what was voided', () => {
  const kindness = { kind: 'positive', categoryId: 'k', categoryName: 'Kindness' } as const;
  const counts = patternCounts([
    happened('2026-10-11T08:59:00', { severity: 'minor', categoryId: 'p', categoryName: 'Property' }),
    happened('2026-10-05T09:00:00', { ...kindness, location: 'Hallway' }),
    happened('2026-10-05T12:59:59'),
    happened('2026-10-09T15:00:00', { severity: 'minor' }),
    happened('2026-10-09T15:00:00', { voided: true, severity: 'major' }),
    happened('no time', { location: 'Hallway' }),
  ]);
  expect(counts.total).toBe(5);
  expect(read(counts.byCategory)).toEqual(['Uncategorised 3', 'Kindness 1', 'Property 1']);
  expect(read(counts.byTimeOfDay)).toEqual(['Before 9 1', '9–11 1', '11–1 1', 'After 3 1']);
  expect(read(counts.byDayOfWeek)).toEqual(['Sunday 1', 'Monday 2', 'Friday 1']);
  expect(read(counts.byLocation)).toEqual(['Not recorded 3', 'Hallway 2']);
  expect(read(counts.bySeverity)).toEqual(['minor 2']);
});

it('groups by class, the unassigned last, a class with only voided entries included', () => {
  const groups = groupBySection(
    [
      happened('2026-10-05T10:00:00'),
      happened('2026-10-05T10:00:00', { sectionId: 'b', voided: true }),
      happened('2026-10-05T10:00:00', { sectionId: 'gone' }),
      happened('2026-10-05T10:00:00', { sectionId: 'a' }),
    ],
    new Map([
      ['a', 'Room 9'],
      ['b', 'Art'],
    ]),
  );
  expect(groups.map(({ label, counts }) => `${label} ${counts.total}`)).toEqual([
    'Art 0',
    'Room 9 1',
    'Unknown class 1',
    'Unassigned (recess, hallway) 1',
  ]);
});

it('compares the last 30 days with the 30 before, each moment in one of them at most', () => {
  // No time zone changes its clocks in these weeks, so the test passes in all of them.
  const entries = [
    '2026-05-31T11:59:59',
    '2026-05-31T12:00:00',
    '2026-06-30T11:59:59',
    '2026-06-30T12:00:00',
    '2026-07-30T12:00:00',
  ].map((moment) => happened(moment));
  const { recent, prior, ...rest } = compareLast30(entries, new Date('2026-07-30T12:00:00'));
  expect([recent.total, prior.total]).toEqual([1, 2]);
  expect(rest).toEqual({ delta: -1, recentFrom: '2026-06-30', priorFrom: '2026-05-31' });
});

test.each([
  ['11:59:00', undefined],
  ['12:00:00', 'logged 2 hours later'],
  ['09:00:00', undefined],
])('written up at %s: %s', (time, badge) => {
  expect(loggedLaterBadge('2026-10-05T10:00:00', `2026-10-05T${time}`)).toBe(badge);
});

test.each([
  ['2026-10-06T09:59:00', 'logged 24 hours later'],
  ['2026-10-06T16:00:00', 'logged 1 day later'],
  ['2026-10-06T22:00:00', 'logged 2 days later'],
  ['never', undefined],
])('written up on %s: %s', (recordedAt, badge) => {
  expect(loggedLaterBadge('2026-10-05T10:00:00', recordedAt)).toBe(badge);
});
