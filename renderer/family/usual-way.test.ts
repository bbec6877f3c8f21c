import { expect, test } from 'vitest';
import { proposalOf, yearLater } from './usual-way';

test('sends only the rows of the chosen kind', () => {
  const slots = [
    { weekday: 0, week: null, method: 'bus', detail: ' 12 ' },
    { weekday: 1, week: null, method: 'walker', detail: '' },
    { weekday: 1, week: 'B', method: 'pickup', detail: null },
  ] as const;
  const draft = { anchorDate: '2026-09-07', slots: [...slots] };
  expect(proposalOf({ ...draft, kind: 'uniform' })).toEqual({
    kind: 'uniform',
    slots: [{ ...slots[0], detail: '12' }],
  });
  expect(proposalOf({ ...draft, kind: 'per-weekday' }).slots).toEqual([{ ...slots[1], detail: null }]);
  expect(proposalOf({ ...draft, kind: 'alternating' })).toEqual({
    kind: 'alternating',
    anchorDate: '2026-09-07',
    slots: [slots[2]],
  });
});

test('a year later is a date of the calendar', () => {
  expect(['2028-02-29', '2027-02-28', '2026-12-31'].map(yearLater)).toEqual([
    '2029-02-28',
    '2028-02-28',
    '2027-12-31',
  ]);
});
