import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  allowedFieldsFor,
  everyPromise,
  FIELD_CATALOG,
  NEVER_EXPORTED,
  PROMISE_PATTERN,
} from '#shared/export/fields';
import { matrixRow } from '#shared/export/matrix';
import { testDatabase } from '../db/testing';

/** A screen that is built is taken off, and nothing is ever added. */
const SCREENS_TO_COME = [
  'Forms',
  'GroupSettings',
  'InsightCardView',
  'PeerNamePrompt',
  'QuickCapture',
  'SeatNeeds',
  'SupportTab',
];

it('keeps every promise on its screen, and makes none that is not registered', () => {
  const renderer = join(import.meta.dirname, '../../renderer');
  let screens = readdirSync(renderer, { encoding: 'utf8', recursive: true })
    .filter((file) => file.endsWith('.tsx') && !file.endsWith('.test.tsx'))
    .map((file) => readFileSync(join(renderer, file), 'utf8'))
    .join('\n')
    .replace(/\/\*.*?\*\/|^\s*\/\/[^\n]*$/gms, '')
    .replace(/\{' '\}|\s+/g, ' ');
  const broken = everyPromise().filter(
    ({ text, where }) => !screens.includes(text) && !SCREENS_TO_COME.includes(where),
  );
  expect(broken).toEqual([]);

  for (const { text } of everyPromise()) screens = screens.replaceAll(text, '');
  expect(new RegExp(`.{0,60}(${PROMISE_PATTERN.source}).{0,60}`).exec(screens)?.[0]).toBeUndefined();
});

it('names columns that the database has', () => {
  const db = testDatabase();
  const hasColumn = db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?');
  const columns = [...FIELD_CATALOG, ...NEVER_EXPORTED].map(({ field }) => field);
  const unknown = columns.filter((field) => /^\w+\.\w+$/.test(field) && !hasColumn.get(...field.split('.')));
  expect(unknown).toEqual([]);
});

it.each([
  ['seating-sub', ['student-goes-by', 'layout-name', 'chart-name']],
  ['recovery-card', []],
])('%s may print %j', (templateId, fields) => {
  const granted = allowedFieldsFor(templateId, matrixRow(templateId)?.groups ?? []);
  expect(granted.map(({ id }) => id)).toEqual(fields);
});

it('gives a substitute only the accommodations marked for one', () => {
  const accommodations = (templateId: string) =>
    allowedFieldsFor(templateId, matrixRow(templateId)?.groups ?? [])
      .map(({ id }) => id)
      .filter((id) => id.endsWith('-accommodation') || id.startsWith('accommodation-'));
  expect(accommodations('sub-packet-safety')).toEqual(['accommodation-marked']);
  expect(accommodations('support-card')).toEqual(['accommodation-marked', 'unmarked-accommodation']);
});
