import { mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { NO_DECISIONS } from '#shared/exam-import/plan';
import { NOT_OPEN } from '#shared/exam-import/sentences';
import type { Platform } from '../../platform/types';
import { asBytes, resultsFile } from '../../sample/exam-results';
import { listCategories } from '../gradebook/store';
import { testGradebook } from '../gradebook/testing';
import { state } from '../state';
import { examImportChannels } from './channels';

const folder = mkdtempSync(join(tmpdir(), 'orvane-results-'));
const openFiles = vi.fn<Platform['dialogs']['openFiles']>();
beforeAll(() => {
  state.platform = { app: { knownFolder: () => folder }, dialogs: { openFiles } } as unknown as Platform;
});
afterAll(() => rmSync(folder, { recursive: true }));

const channels = examImportChannels;

async function choose(name?: string) {
  openFiles.mockResolvedValue(name === undefined ? [] : [join(folder, name)]);
  const opened = await channels['exam-import:open']();
  return opened.cancelled ? { token: '', fileName: '' } : opened;
}

test('one file is open until it is brought in, closed or replaced, and a refused one changes nothing', async () => {
  const { db, sectionId, subjectId, studentIds } = testGradebook();
  state.db = db;
  const students = [{ id: 's-1', name: 'Ana' }];
  const exams = [{ id: 'e-1', title: 'Fractions', results: ['38'] }];
  const bytes = asBytes(resultsFile([{ id: 'c-1', name: 'Math 4', students, exams }]));
  const path = join(folder, 'good.tarnresults');
  writeFileSync(path, bytes);
  writeFileSync(join(folder, 'huge'), '');
  truncateSync(join(folder, 'huge'), 9_000_000_000);
  writeFileSync(join(folder, 'letter'), 'Dear parents');

  const preview = (token: string) => () =>
    channels['exam-import:preview']({ token, decisions: NO_DECISIONS });
  const first = await choose('good.tarnresults');
  const { token, fileName } = await choose('good.tarnresults');
  expect(fileName).toBe('good.tarnresults');
  expect(preview(first.token)).toThrow(NOT_OPEN);
  channels['exam-import:close']({ token: first.token });

  expect(await choose()).toMatchObject({ token: '' });
  await expect(choose('huge')).rejects.toThrow('This file is larger than 8 MB');
  await expect(choose('letter')).rejects.toThrow('This file does not hold exam results');
  await expect(choose('gone')).rejects.toThrow('Orvane could not read that file');
  await expect(choose('.')).rejects.toThrow('Orvane could not read that file');
  expect(preview(token)().plan.waiting).toHaveLength(1);

  const apply = (decisions: typeof NO_DECISIONS) => () => channels['exam-import:apply']({ token, decisions });
  expect(apply(NO_DECISIONS)).toThrow('Say which of your classes Math 4 is');
  const categoryId = listCategories(db, subjectId)[0]?.id ?? null;
  const answers = {
    classes: [{ examClassId: 'c-1', sectionId }],
    students: [{ examClassId: 'c-1', examStudentId: 's-1', studentId: studentIds[0] }],
    exams: [{ examId: 'e-1', subjectId, categoryId }],
    useFile: [],
  };
  expect(apply(answers)().aboutTheFile).toContain('The file you opened, good.tarnresults, holds');
  expect(apply(answers)).toThrow(NOT_OPEN);
  expect(readFileSync(path)).toEqual(Buffer.from(bytes));
});
