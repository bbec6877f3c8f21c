/*
 * Adds up file sizes on disk and reports them as three figures in megabytes. The lock file tells
 * which packages the program needs to run, and whatever else lies in `node_modules` counts as
 * tools.
 */
import { existsSync, lstatSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Figure } from './figure';

/** Measures the disk space that Orvane takes on a computer that already has Node.js and the browser. */
export default function install(): Figure[] {
  const { packages } = JSON.parse(readFileSync('package-lock.json', 'utf8'));
  // The entry with the empty path is the project itself. Packages that the lock file lists but
  // that are not on this disk are skipped, because `readdirSync` would throw on them.
  const needed = Object.entries<{ dev?: boolean }>(packages)
    .filter(([path, { dev }]) => path !== '' && !dev && existsSync(path))
    .map(([path]) => path);
  const built = megabytes(['dist', 'db']) - megabytes(['dist/bench', 'dist/testing', 'dist/widgets']);
  return [
    { what: 'Install: the built program', value: built, unit: 'MB' },
    { what: 'Install: the packages it is made of', value: megabytes(needed), unit: 'MB' },
    {
      what: 'Install: the tools that build and test it',
      value: megabytes(['node_modules']) - megabytes(needed),
      unit: 'MB',
    },
  ];
}

function megabytes(folders: string[]): number {
  // A package inside another one is listed twice, once under each folder. The set counts its files
  // once.
  const files = new Set(
    folders.flatMap((folder) =>
      readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
    ),
  );
  return [...files].reduce((bytes, file) => bytes + lstatSync(file).size, 0) / 2 ** 20;
}
