import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Platform } from '../../platform/types';
import { defaultDeps } from '../security/destination';
import { state } from '../state';
import { deliverCsv } from './csv';

const CSV = 'Goes by,Score\r\nZoë,9\r\nBen,';
const DIALOG = { title: 'Save the gradebook export', fileName: 'gradebook.csv' };
const chooseSavePath = vi.fn<Platform['dialogs']['chooseSavePath']>();
let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'orvane-csv-'));
  state.platform = { app: { knownFolder: () => home }, dialogs: { chooseSavePath } } as unknown as Platform;
});
afterEach(() => {
  chooseSavePath.mockReset();
  for (const member of ['classifier', 'platform'] as const) delete state[member];
  rmSync(home, { recursive: true });
});

it('writes nothing when the dialog is closed or the place is not one for exports', async () => {
  const closed = await deliverCsv(CSV, { destination: 'save' }, DIALOG);
  expect(closed).toEqual({ csv: null, rows: 2, savedTo: null, cancelled: true });
  chooseSavePath.mockResolvedValueOnce(join(home, 'grades.csv'));
  state.classifier = defaultDeps(home);
  await expect(deliverCsv(CSV, { destination: 'save' }, DIALOG)).rejects.toThrow('will not save documents');
  expect(readdirSync(home)).toEqual([]);
});
