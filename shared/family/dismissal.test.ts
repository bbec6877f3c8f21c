import { expect, it } from 'vitest';
import { describeDismissal, resolveDismissal, weekOf } from './dismissal';
import type { DismissalOverride, DismissalPattern, DismissalSlot } from './replies';

const slot = (weekday: number, detail: string, week: DismissalSlot['week'] = null): DismissalSlot => ({
  weekday,
  week,
  method: 'bus',
  detail,
});
const pattern = (
  kind: DismissalPattern['kind'],
  slots: DismissalSlot[],
  anchorDate = '2026-10-07',
): DismissalPattern => ({ kind, anchorDate, slots });

it('counts the whole week of the anchor as week A, and changes the letter on Mondays', () => {
  const days = ['2026-09-28', '2026-10-04', '2026-10-05', '2026-10-11', '2026-10-12', '2026-09-27'];
  expect(days.map((day) => weekOf('2026-10-07', day)).join('')).toBe('BBAABA');
});

it.each([
  ['the same every day, weekends too', pattern('uniform', [slot(0, 'daily')]), '2026-10-10', 'Bus — daily'],
  ['by weekday', pattern('per-weekday', [slot(1, 'Mon')]), '2026-10-05', 'Bus — Mon'],
  [
    'never on a Sunday by a slot for every day',
    pattern('per-weekday', [slot(0, 'daily')]),
    '2026-10-04',
    'Not recorded',
  ],
  [
    'by week, the letter before the slot for both',
    pattern('alternating', [slot(1, 'both'), slot(1, 'A', 'A')]),
    '2026-10-05',
    'Bus — A',
  ],
  [
    'by week, in a week that only the other letter fills',
    pattern('alternating', [slot(1, 'A', 'A')]),
    '2026-10-12',
    'Not recorded',
  ],
])('answers %s', (_, usual, date, wording) => {
  expect(describeDismissal(resolveDismissal(usual, [], date))).toBe(wording);
});

it('follows the latest instruction of the day, and the usual way where that was called off', () => {
  const date = '2026-10-05';
  const said = (enteredAt: string, method: DismissalOverride['method']): DismissalOverride => ({
    id: enteredAt,
    date,
    method,
    detail: null,
    authorizedBy: 'mother',
    note: null,
    enteredAt,
  });
  const usual = pattern('uniform', [slot(0, '12')]);
  const [early, late] = ['2026-10-05T08:00:00', '2026-10-05T11:00:00'];
  expect(resolveDismissal(usual, [said(late, 'pickup'), said(early, null)], date)).toMatchObject({
    method: 'pickup',
    source: 'override',
    enteredAt: late,
    authorizedBy: 'mother',
  });
  const calledOff = [said(early, 'pickup'), said(late, null)];
  expect(resolveDismissal(usual, calledOff, date)).toMatchObject({
    method: 'bus',
    source: 'cancelled-to-pattern',
    authorizedBy: null,
  });
  expect(resolveDismissal(null, calledOff, date).source).toBe('none');
  expect(resolveDismissal(usual, calledOff, '2026-10-06').source).toBe('pattern');
});
