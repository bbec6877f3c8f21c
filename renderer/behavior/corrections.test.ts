import { expect, test } from 'vitest';
import type { BehaviorEntry } from '#shared/behavior/replies';
import { type Correction, correctionFault, correctionOf, correctionSteps } from './corrections';

const entry: BehaviorEntry = {
  id: 'e',
  year_id: 'y',
  kind: 'incident',
  category_id: 'c',
  categoryName: 'Property',
  severity: null,
  location: null,
  section_id: 's',
  occurred_at: '2026-10-05T10:15:42',
  recorded_at: '2026-10-05T10:15:42',
  unresolved: false,
  voided_at: null,
  void_reason: null,
  narrative: 'One',
  actionTaken: '',
  edited: false,
  students: [{ studentId: 'ana', involvementNote: '', parentContacted: false, followUpDate: '2026-10-09' }],
};

const stepsFor = (changes: Partial<Correction>, studentId = 'ana') =>
  correctionSteps(entry, studentId, { ...correctionOf(entry, studentId), ...changes });

test.each<[string, Partial<Correction>, unknown[]]>([
  ['nothing, not even a severity that was never given', { why: 'Hm', location: ' ' }, []],
  [
    'the time, with its reason',
    { time: '09:00', why: ' Before lunch ' },
    [['behavior:edit-fields', { occurredAt: '2026-10-05T09:00:00', note: 'Before lunch' }]],
  ],
  [
    'a text, and then its reason beside a time that stays',
    { narrative: 'Two', why: 'It was Ben' },
    [
      ['behavior:edit-text', { field: 'narrative', body: 'Two' }],
      ['behavior:edit-fields', { occurredAt: '2026-10-05T10:15:42', note: 'It was Ben' }],
    ],
  ],
  [
    'what was cleared',
    { categoryId: '', sectionId: '', followUpDate: '' },
    [
      ['behavior:edit-fields', { categoryId: null, sectionId: null }],
      ['behavior:set-flags', { studentId: 'ana', followUpDate: null }],
    ],
  ],
  [
    'everything, the texts last',
    { severity: 'minor', parentContacted: true, narrative: '', actionTaken: 'Talked', note: 'Sorry' },
    [
      ['behavior:edit-fields', { severity: 'minor' }],
      ['behavior:set-flags', { studentId: 'ana', parentContacted: true }],
      ['behavior:edit-text', { field: 'narrative', body: '' }],
      ['behavior:edit-text', { field: 'action', body: 'Talked' }],
      ['behavior:edit-involvement', { studentId: 'ana', body: 'Sorry' }],
    ],
  ],
])('sends %s', (_what, changes, steps) => {
  expect(stepsFor(changes).map(({ channel, payload }) => [channel, payload])).toEqual(
    steps.map((step) => {
      const [channel, payload] = step as [string, object];
      return [channel, { entryId: 'e', ...payload }];
    }),
  );
});

test('a child who is not on the entry has no part to correct', () => {
  expect(stepsFor({ note: 'Sorry', parentContacted: true }, 'benny')).toEqual([]);
});

test.each<[Partial<Correction>, string | null]>([
  [{ time: '' }, 'An entry needs a date and a time for when it happened.'],
  [{}, 'Nothing is different yet.'],
  [{ why: 'Wrong' }, 'Nothing on the entry is different yet, so there is no correction to record.'],
  [{ narrative: 'Two' }, null],
])('%o: %s', (changes, sentence) => {
  expect(correctionFault({ ...correctionOf(entry, 'ana'), ...changes }, stepsFor(changes))).toBe(sentence);
});
