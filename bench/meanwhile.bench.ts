import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { RendererChannel } from '#shared/ipc/allowlist';
import { IPC } from '#shared/ipc/channels';
import type { PageBridge } from '#shared/ipc/contract';
import { startProgram } from '../e2e/harness';
import { ask } from '../e2e/teacher';
import type { Figure } from './figure';

/** The bridge to the main process, as a global of the page. */
declare const pellwick: PageBridge;

const MIB = 1024 * 1024;

/** Measures how long saving takes during a backup of a full year with 1 GB of photos, and while a film is attached. */
export default async function meanwhile(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'orvane-bench-'));
  try {
    return await measure(home);
  } finally {
    rmSync(home, { recursive: true });
  }
}

async function measure(home: string): Promise<Figure[]> {
  const [photo, film] = [join(home, 'photo.jpg'), join(home, 'film.mp4')];
  writeFileSync(photo, randomBytes(10 * MIB));
  writeFileSync(film, randomBytes(190 * MIB));
  const first = await startProgram({ home, sample: 'measuring' });
  const { years } = await ask(first, 'year:list');
  const ofYear = { scope: { kind: 'year', yearId: years[0].id } };
  first.choose(...Array(100).fill(photo));
  await ask(first, 'files:choose', ofYear);
  await ask(first, 'settings:write', { key: 'backup.folder', value: join(home, 'backups') });
  await first.quit();

  const program = await startProgram({ home });
  const atLaunch = await program.page.evaluate(waitsOfSaving, {});
  const onDemand = await program.page.evaluate(waitsOfSaving, { during: IPC.backupNow });
  program.choose(film);
  const attaching = await program.page.evaluate(waitsOfSaving, { during: IPC.filesChoose, payload: ofYear });
  const otherwise = await program.page.evaluate(waitsOfSaving, { count: onDemand.length });
  await program.quit();
  const yardstick = { what: 'without it', value: Math.max(...otherwise) };
  return Object.entries({
    'The backup at launch': atLaunch,
    '“Back up now”': onDemand,
    'Attaching 190 MB': attaching,
  }).map(([what, waits]) => ({
    what: `${what}: the window’s calls wait`,
    value: Math.max(...waits),
    yardstick,
    // While the backup checks a table, all calls wait. The longest check is that of a year's attendance of six classes.
    mark: { atMost: 150 },
  }));
}

interface Meanwhile {
  /** Saves until this call is answered. */
  during?: RendererChannel;
  payload?: object;
  /** Saves this many times. Without `during` and `count`, saves until there is a new backup. */
  count?: number;
}

/** Runs in the page. Saves a setting again and again, and returns how long each call took. */
async function waitsOfSaving({ during, payload, count }: Meanwhile): Promise<number[]> {
  const waits: number[] = [];
  let isDone = false;
  const done = () => (isDone = true);
  if (during) void pellwick.invoke(during, payload).then(done);
  else if (!count) pellwick.on(pellwick.events.backupStateChanged, done);
  while (count ? waits.length < count : !isDone) {
    const start = performance.now();
    await pellwick.invoke('settings:write', { key: 'teacher.name', value: `Kim Lee ${waits.length}` });
    waits.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  return waits;
}
