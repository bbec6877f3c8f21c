import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { KnownFolder } from './types';

export function knownFolder(name: KnownFolder): string {
  if (name === 'home') return homedir();
  if (name === 'temp') return tmpdir();
  return documentsFolder(homedir(), process.env.XDG_CONFIG_HOME);
}

/** The desktop keeps the folder's name in the teacher's language, in a file that is written for a shell. */
export function documentsFolder(home: string, configFolder = join(home, '.config')): string {
  try {
    const names = readFileSync(join(configFolder, 'user-dirs.dirs'), 'utf8');
    const named = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(names)?.[1];
    if (named) return named.replace(/^\$HOME/, home).replaceAll(/\\(.)/g, '$1');
  } catch {
    // A desktop without the file has the folder under its English name.
  }
  return join(home, 'Documents');
}
