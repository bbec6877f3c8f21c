import { expect, it } from 'vitest';
import { EXPORT_MATRIX } from '#shared/export/matrix';
import { enforceExportPayload } from '#shared/export/registry';
import { registry } from './catalogue';

it('registers every document of the matrix but the two CSV exports', () => {
  const printed = EXPORT_MATRIX.map((row) => row.templateId).filter((id) => !id.startsWith('csv-'));
  expect(registry.list().map((template) => template.templateId)).toEqual([...printed].sort());
  expect(registry.list()).toHaveLength(47);
  expect(registry.get('sub-packet-plan')).toMatchObject({
    route: '/print/sub-packet-plan',
    title: 'Sub packet — today’s plan',
  });
  expect(() => registry.row('csv-gradebook')).toThrow('Template "csv-gradebook" is not registered');
});

it('lets a document carry what its row grants and nothing else', () => {
  const offered = { 'FAM-PD': ['aunt'], 'FAM-PB': ['uncle'], rows: [] };
  expect(enforceExportPayload(registry, 'student-one-pager', offered)).toEqual({
    payload: { 'FAM-PB': ['uncle'] },
    stripped: ['FAM-PD', 'rows'],
  });
  expect(() => enforceExportPayload(registry, 'student-one-pager', offered, { strict: true })).toThrow(
    'is not permitted to include FAM-PD, rows.',
  );
});
