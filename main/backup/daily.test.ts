import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { writeSetting } from '../settings';
import { requireDb } from '../state';
import { listArchives } from './archive';
import { backUpDaily } from './daily';
import { localDayKey } from './retention';
import { setUp, turnOff } from './testing/computer';

const folder = mkdtempSync(join(tmpdir(), 'orvane-daily-'));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  turnOff();
  rmSync(folder, { recursive: true, force: true });
});

it('makes a backup on every day that the program is open, though the computer sleeps in between', async () => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue();
  vi.useFakeTimers({
    now: new Date('2026-09-14T08:00'),
    toFake: ['Date', 'setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'],
  });
  await setUp(folder, 'copper window garden blanket', 'Ana');
  const backups = join(folder, 'backups');
  const daysBackedUp = () => listArchives(backups).map(({ createdAt }) => localDayKey(createdAt));
  const backedUpOn = async (...days: string[]) => {
    while (daysBackedUp().length < days.length) await new Promise(setImmediate);
    expect(daysBackedUp()).toEqual(days);
  };
  let wake = () => {};
  backUpDaily({
    on(event, listener) {
      if (event === 'resume') wake = listener;
    },
  });
  vi.advanceTimersByTime(5000);
  await backedUpOn('2026-09-14');

  // While the lid is closed, no timer runs.
  vi.setSystemTime(new Date('2026-09-15T08:00'));
  wake();
  vi.advanceTimersByTime(60_000);
  await backedUpOn('2026-09-15', '2026-09-14');

  // This time no event tells that the computer wakes, and the stick is plugged in only after the first check.
  vi.setSystemTime(new Date('2026-09-16T08:00'));
  writeSetting(requireDb(), 'backup.folder', '/proc/not there');
  vi.advanceTimersByTime(3_600_000);
  for (let turn = 0; turn < 50; turn += 1) await new Promise(setImmediate);
  writeSetting(requireDb(), 'backup.folder', backups);
  vi.advanceTimersByTime(3_600_000);
  await backedUpOn('2026-09-16', '2026-09-15', '2026-09-14');
});
