import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { Platform } from '../../platform/types';
import { testGradebook } from '../gradebook/testing';
import { type KeyConfig, readRecoveryCardState } from '../keys';
import { buildPrintPayload } from '../papers';
import { buildAppPaths } from '../paths';
import { writeSetting } from '../settings';
import { requireDb, state } from '../state';
import { RENDER_SETTLE_TIMEOUT_MS } from './engine';
import { printTemplate } from './request';
import { provenDocument } from './testing/proof';
import { PDF, type StandInWindow, standInWindow } from './testing/window';

const chooseSavePath = vi.fn<Platform['dialogs']['chooseSavePath']>();
let home: string;
let ids: ReturnType<typeof testGradebook>;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'orvane-request-'));
  for (const folder of ['data', 'backups', 'dist/bridge']) mkdirSync(join(home, folder), { recursive: true });
  writeFileSync(join(home, 'dist/bridge/main.js'), '');
  ids = testGradebook();
  state.db = ids.db;
  state.paths = buildAppPaths(join(home, 'data'));
  state.config = {
    version: 1,
    slotA: 'sealed',
    recoveryCardIssuedAt: '2026-08-20T08:00:00',
    recoveryCardPrinted: true,
  } as KeyConfig;
  writeSetting(requireDb(), 'backup.folder', join(home, 'backups'));
  draw({});
});
afterEach(() => {
  chooseSavePath.mockReset();
  for (const member of ['db', 'paths', 'config', 'platform'] as const) delete state[member];
  rmSync(home, { recursive: true });
});

function draw(behavior: Parameters<typeof standInWindow>[0]): StandInWindow {
  const window = standInWindow(behavior);
  const app = { folder: home, packaged: true, knownFolder: () => home };
  state.platform = { app, dialogs: { chooseSavePath }, openWindow: () => window } as unknown as Platform;
  return window;
}

const CARD = { templateId: 'recovery-card' };
const accepted = { printer: { success: true } };

it('records a printed card in the key file, in place of the older fact', async () => {
  draw(accepted);
  await printTemplate(buildPrintPayload, { ...CARD, destination: 'print' });
  const config = readConfigFile();
  expect(config).not.toHaveProperty('recoveryCardPrinted');
  expect(config).toEqual(state.config);
  expect(readRecoveryCardState(config)).toMatchObject({ printed: true, saved: false });
});

it('records a saved card as saved, and warns when it lies with the backups it opens', async () => {
  const card = { ...CARD, destination: 'save' } as const;
  const beside = await printTemplate(buildPrintPayload, { ...card, savePath: join(home, 'card.pdf') });
  expect(beside).toMatchObject({ bytes: PDF.length, cancelled: false, savedInsideBackupFolder: false });
  expect(readConfigFile()).toMatchObject({
    recoveryCardSavedAt: expect.any(String),
    recoveryCardPrinted: true,
  });
  chooseSavePath.mockResolvedValue(join(home, 'backups', 'card.pdf'));
  expect(await printTemplate(buildPrintPayload, card)).toMatchObject({ savedInsideBackupFolder: true });
});

it.each([
  ['refused by the printer', { printer: { success: false, failureReason: 'no paper' } }, 'print'],
  ['replaced by a sheet that says it could not be made', { ...accepted, pagesNotMade: 1 }, 'print'],
  ['saved without a word from its page', { pagesNotMade: null }, 'save'],
  ['only looked at', {}, 'preview'],
] as const)('records nothing for a card that is %s', async (_, behavior, destination) => {
  draw(behavior);
  const before = state.config;
  const savePath = destination === 'save' ? join(home, 'card.pdf') : undefined;
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const replied = printTemplate(buildPrintPayload, { ...CARD, destination, savePath });
  await vi.advanceTimersByTimeAsync(RENDER_SETTLE_TIMEOUT_MS + 50);
  expect((await replied).delivery?.kind).toBe(destination);
  expect(state.config).toBe(before);
});

it('does not take a card for the passphrase that replaced its own meanwhile', async () => {
  const window = draw({});
  window.print = async () => {
    if (state.config) state.config = { ...state.config, recoveryCardIssuedAt: '2026-11-02T09:00:00' };
    return { success: true };
  };
  await printTemplate(buildPrintPayload, { ...CARD, destination: 'print' });
  expect(state.config).not.toHaveProperty('recoveryCardPrintedAt');
});

it('draws and writes nothing when the save dialog is closed', async () => {
  const window = draw({});
  expect(await printTemplate(buildPrintPayload, { ...CARD, destination: 'save' })).toEqual({
    templateId: 'recovery-card',
    bytes: 0,
    stripped: [],
    delivery: null,
    cancelled: true,
  });
  expect(window.sent).toEqual([]);
});

it('refuses what it cannot build before it asks where to save it', async () => {
  const unknownSubject = { templateId: 'gradebook-print', destination: 'save' } as const;
  await expect(printTemplate(buildPrintPayload, unknownSubject)).rejects.toThrow('no grading setup yet');
  expect(chooseSavePath).not.toHaveBeenCalled();
});

it('hands the page what was asked for, under what the builder and this request know better', async () => {
  const window = draw({});
  const { sectionId, subjectId, periodId } = ids;
  const params = { sectionId, subjectId, gradingPeriodId: periodId, columns: '8' };
  await printTemplate(buildPrintPayload, { templateId: 'gradebook-print', params });
  expect(window.sent[0]?.params).toMatchObject({
    columns: '8',
    sectionName: 'Room 12',
    deliveryKind: 'preview',
  });
});

it('builds documents that hold nothing their row does not grant', () => {
  const { db, sectionId, subjectId, periodId: gradingPeriodId, yearId, studentIds } = ids;
  const params = { sectionId, subjectId, gradingPeriodId, yearId, studentId: studentIds[0] };
  for (const templateId of ['recovery-card', 'gradebook-print', 'grade-summary'] as const) {
    provenDocument(db, templateId, params);
  }
});

const readConfigFile = () => JSON.parse(readFileSync(join(home, 'data', 'config.json'), 'utf8'));
