import { expect, it } from 'vitest';
import { linesOf } from '../../testing/paper';
import { lostTimeTemplates } from './losttime';

const { 'lost-time-summary': LostTimeSummary } = lostTimeTemplates;
const place = {
  schoolName: '',
  scopeLabel: 'All classes',
  from: '2026-09-01',
  to: '2026-10-31',
  yearLabel: '',
};

it('tells a principal the time that was lost, and how it was taken down', () => {
  const params = {
    ...place,
    ...({
      grain: 'month',
      totalLabel: '1 h 32 min',
      totalEntries: 3,
      timedEntries: 2,
      enteredEntries: 1,
    } as const),
    buckets: [
      { key: '2026-09-01', minutes: 92, label: '1 h 32 min', entries: 3 },
      { key: '2026-10-01', minutes: 0, label: '0 min', entries: 0 },
    ],
    categories: [{ name: 'Drill', minutes: 92, label: '1 h 32 min', entries: 3, percent: 100 }],
    notableDays: [{ date: '2026-09-09', minutes: 92, label: '1 h 32 min', categories: ['Drill'] }],
  };
  expect(linesOf(<LostTimeSummary payload={{}} params={params} />)).toEqual([
    'Lost instructional time',
    'All classes · 2026-09-01 to 2026-10-31',
    '1 h 32 min across 3 entries.',
    'By month',
    'Starting|Minutes|Entries||',
    '2026-09-01|92|3||',
    '2026-10-01|0|0||',
    'By category',
    'Category|Time|Share|Entries|',
    'Drill|1 h 32 min|100%|3|',
    'Notable days',
    '2026-09-09 — 1 h 32 min · Drill',
    'Captured as 2 timed and 1 entered afterwards. Only whole-class time is recorded here; individual pull-outs are held separately.',
  ]);
});

it('claims no more than the record where it has nothing', () => {
  const params = {
    ...place,
    totalEntries: 0,
    buckets: [{ key: '2026-09-01', minutes: 0, label: '', entries: 0 }],
  };
  expect(linesOf(<LostTimeSummary payload={{}} params={params} />).slice(2)).toEqual([
    'No lost time was recorded in this range. That is what the record says; it does not establish that none was lost.',
  ]);
});
