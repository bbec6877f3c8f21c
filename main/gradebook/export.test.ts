import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { state } from '../state';
import { gradebookChannels } from './channels';
import { type TestGradebook, testGradebook } from './testing';

afterEach(() => {
  delete state.db;
  delete state.paths;
});

function exportWith(book: TestGradebook, request: { destination: 'preview' | 'save'; savePath?: string }) {
  state.db = book.db;
  return gradebookChannels['grade:export-csv']({
    sectionId: book.sectionId,
    gradingPeriodId: book.periodId,
    ...request,
  });
}

it('writes one line for each cell, blank ones included', async () => {
  const book = testGradebook();
  book.db.prepare("UPDATE student SET school_id = '0042' WHERE id = ?").run(book.studentIds[1]);
  book.score(book.assign('Quiz, part 1', 12), 12.5, 'missing');
  const { csv, rows } = await exportWith(book, { destination: 'preview' });
  expect(rows).toBe(4);
  expect(csv?.split('\r\n')).toEqual([
    'Goes by,Legal first,Legal last,Student ID,Subject,Assignment,Points possible,Score,Status',
    'Ana,Ana,Alvarez,,Math,"Quiz, part 1",12,12.50,',
    'Benny,Benjamin,Brooks,0042,Math,"Quiz, part 1",12,,missing',
    'Chloe,Chloe,Chen,,Math,"Quiz, part 1",12,,',
    'Dev,Dev,Desai,,Math,"Quiz, part 1",12,,',
  ]);
});

it('saves where it was told, and never over the program’s own files', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-export-'));
  try {
    const book = testGradebook();
    const savePath = join(folder, 'gradebook.csv');
    expect(await exportWith(book, { destination: 'save', savePath })).toEqual({
      csv: null,
      rows: 0,
      savedTo: savePath,
      cancelled: false,
    });
    expect(readFileSync(savePath, 'utf8')).toMatch(/^Goes by,/);

    const dataDir = join(folder, 'data');
    state.paths = { dataDir } as typeof state.paths;
    const config = join(dataDir, 'config.json');
    await expect(exportWith(book, { destination: 'save', savePath: config })).rejects.toThrow(
      'That folder is where Orvane keeps your class data',
    );
    await expect(exportWith(book, { destination: 'save', savePath: 'gradebook.csv' })).rejects.toThrow(
      'full path',
    );
    expect(existsSync(config)).toBe(false);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
