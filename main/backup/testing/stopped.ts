import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import Database from 'better-sqlite3-multiple-ciphers';
import { deleteSetting } from '../../settings';
import { unlock } from '../../shell/unlock';
import { requireDb } from '../../state';
import { backupChannels } from '../channels';
import { moveIn, turnOff, turnOn } from './computer';

/**
 * One operation in a process of its own, which is killed as it is about to take a given step. A step is a call
 * that changes something on disk; a write is killed half-way. Prints how many steps there were when it is let live.
 */

const [folder = '', project, operation = '', passphrase = '', stopAt = '0'] = process.argv.slice(2);
let steps = 0;

function step(halfDone?: () => void): void {
  steps += 1;
  if (steps !== Number(stopAt)) return;
  halfDone?.();
  process.kill(process.pid, 'SIGKILL');
}

/** Each with the test of whether there is anything to change. */
const CHANGES = {
  renameSync: () => true,
  rmSync: fs.existsSync,
  mkdirSync: (path: string) => !fs.existsSync(path),
};

function countSteps(): void {
  const target = fs as unknown as Record<string, (...given: unknown[]) => unknown>;
  for (const [name, changes] of Object.entries(CHANGES)) {
    const real = target[name] as (...given: unknown[]) => unknown;
    target[name] = (...given) => {
      if (changes(given[0] as string)) step();
      return real(...given);
    };
  }
  const { writeSync } = fs;
  target.writeSync = (...given) => {
    const [file, data, offset, length] = given as [number, Uint8Array, number, number];
    step(() => writeSync(file, data, offset, Math.floor(length / 2)));
    return writeSync(file, data, offset, length);
  };
  syncBuiltinESMExports();

  const { prepare } = Database.prototype;
  Database.prototype.prepare = function (this: Database.Database, text: string) {
    if (/^(ATTACH|BEGIN|INSERT INTO snap\."student"|COMMIT|DETACH)/.test(text)) step();
    return prepare.call(this, text);
  } as typeof prepare;
}

const OPERATIONS: Record<string, () => unknown> = {
  backup: () => backupChannels['backup:now'](),
  'passphrase change': () => {
    // The backup that follows is the one above.
    deleteSetting(requireDb(), 'backup.folder');
    return backupChannels['settings:change-passphrase']({
      currentPassphrase: passphrase,
      newPassphrase: `${passphrase} anew`,
    });
  },
  restore: () =>
    backupChannels['restore:apply']({ archivePath: `${folder}/archive.orvbak`, passphrase, confirmed: true }),
};

turnOn(folder, project);
unlock();
moveIn(folder);
countSteps();
await OPERATIONS[operation]?.();
const taken = steps;
turnOff();
console.log(`steps ${taken}`);
