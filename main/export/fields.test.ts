import { expect, it } from 'vitest';
import { allowedFieldsFor, FIELD_CATALOG, NEVER_EXPORTED } from '#shared/export/fields';
import { matrixRow } from '#shared/export/matrix';
import { testDatabase } from '../db/testing';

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
