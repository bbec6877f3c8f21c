import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { userFolder } from './known-folders';

const settings = mkdtempSync(join(tmpdir(), 'orvane-folders-'));
afterAll(() => rmSync(settings, { recursive: true }));

test.each([
  ['XDG_MUSIC_DIR="$HOME/Musik"\nXDG_DOCUMENTS_DIR="$HOME/Dokumente"\n', '/home/ada/Dokumente'],
  ['XDG_DOCUMENTS_DIR="/srv/school \\"files\\""\n', '/srv/school "files"'],
  ['# nothing named\n', '/home/ada/Documents'],
])('the folder for documents is where the desktop keeps it: %j', (names, folder) => {
  writeFileSync(join(settings, 'user-dirs.dirs'), names);
  expect(userFolder('documents', '/home/ada', settings)).toBe(folder);
});
