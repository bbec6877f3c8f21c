import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { KnownFolder } from './types';

export function knownFolder(name: KnownFolder): string {
  if (name === 'home') return homedir();
  if (name === 'temp') return tmpdir();
  return userFolder(name, homedir(), process.env.XDG_CONFIG_HOME);
}

const USER_FOLDERS = {
  documents: { setting: 'DOCUMENTS', inEnglish: 'Documents' },
  downloads: { setting: 'DOWNLOAD', inEnglish: 'Downloads' },
};

/** The desktop names these folders in the teacher's language, and lists the names in a file with shell syntax. */
export function userFolder(
  name: keyof typeof USER_FOLDERS,
  home: string,
  configFolder = join(home, '.config'),
): string {
  const { setting, inEnglish } = USER_FOLDERS[name];
  try {
    const names = readFileSync(join(configFolder, 'user-dirs.dirs'), 'utf8');
    const named = new RegExp(`^XDG_${setting}_DIR="(.+)"`, 'm').exec(names)?.[1];
    if (named) return named.replace(/^\$HOME/, home).replaceAll(/\\(.)/g, '$1');
  } catch {
    // If the desktop has no such file, the folders have their English names.
  }
  return join(home, inEnglish);
}
