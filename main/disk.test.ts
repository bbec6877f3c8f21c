import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { readWholeFile, writeAndSync, writeFileAtomic } from './disk';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvane-disk-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('replaces a file whole, for this account alone, and leaves nothing else in its folder', () => {
  const path = join(folder, 'config.json');
  writeFileSync(path, 'a much longer old content', { mode: 0o644 });
  writeFileAtomic(path, 'new');
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(readdirSync(folder)).toEqual(['config.json']);
});

it('leaves what was there when the new file cannot take its place', () => {
  const path = join(folder, 'taken');
  mkdirSync(join(path, 'inside'), { recursive: true });
  expect(() => writeFileAtomic(path, 'new')).toThrow();
  expect(readdirSync(folder)).toEqual(['taken']);
});

it('reads back what it wrote, also when that is nothing', () => {
  const path = join(folder, 'file');
  for (const text of ['text', '']) {
    writeAndSync(path, [Buffer.from(text)]);
    expect(readWholeFile(path).toString()).toBe(text);
  }
});
