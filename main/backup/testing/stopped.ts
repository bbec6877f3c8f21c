import fs, { cpSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import Database from 'better-sqlite3-multiple-ciphers';
import { vi } from 'vitest';

/**
 * Runs `work`, and copies the computer's disk before every step. A copy is what the program would leave if it were killed at
 * that step. A step is a call that changes something on the disk. A write is copied when half of it is done.
 *
 * Returns the folders of the copies.
 */
export async function stopAtEveryStep(computer: string, work: () => unknown): Promise<string[]> {
  const disks: string[] = [];
  let copying = false;
  const letGo = watchSteps(() => {
    if (copying) return;
    copying = true;
    const disk = `${computer}, stopped at step ${disks.length + 1}`;
    cpSync(computer, disk, { recursive: true });
    disks.push(disk);
    copying = false;
  });
  try {
    await work();
  } finally {
    letGo();
  }
  return disks;
}

/** Functions that can change the disk. A call counts as a step only if the condition here is true for its path. */
const CHANGES = {
  renameSync: () => true,
  rmSync: fs.existsSync,
  mkdirSync: (path: string) => !fs.existsSync(path),
};

const STATEMENTS =
  /^(ATTACH|BEGIN|INSERT INTO snap\."student"|COMMIT|DETACH|(INSERT INTO|UPDATE) attachment )/;

function watchSteps(onStep: () => void): () => void {
  const watched = Object.entries(CHANGES).map(([name, changes]) => {
    const real = fs[name as keyof typeof CHANGES] as (...given: unknown[]) => never;
    return vi.spyOn(fs, name as keyof typeof CHANGES).mockImplementation((...given: unknown[]) => {
      if (changes(given[0] as string)) onStep();
      return real(...given);
    });
  });
  const { writeSync } = fs;
  const write = (file: number, data: Uint8Array, offset: number, length: number) => {
    const half = writeSync(file, data, offset, Math.floor(length / 2));
    onStep();
    return half + writeSync(file, data, offset + half, length - half);
  };
  const { prepare } = Database.prototype;
  const spies = [
    ...watched,
    vi.spyOn(fs, 'writeSync').mockImplementation(write as typeof writeSync),
    vi.spyOn(Database.prototype, 'prepare').mockImplementation(function (this: Database.Database, text) {
      if (STATEMENTS.test(text)) onStep();
      return prepare.call(this, text);
    } as typeof prepare),
  ];
  syncBuiltinESMExports();
  return () => {
    for (const spy of spies) spy.mockRestore();
    syncBuiltinESMExports();
  };
}
