import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { everyPromise, PROMISE_PATTERN } from '#shared/export/fields';

/** Returns the source of a file on one line, without comments, so that a text on the screen can be found in it. */
const wordsOf = (file: string) =>
  readFileSync(join(import.meta.dirname, file), 'utf8')
    .replace(/\/\*.*?\*\/|^\s*\/\/[^\n]*$/gms, '')
    .replace(/\{' '\}|\s+/g, ' ');

it('promises that something stays in the program on the screens that are listed for it, and nowhere else', () => {
  const broken = everyPromise().filter(({ text, where }) => !wordsOf(`${where}.tsx`).includes(text));
  expect(broken).toEqual([]);

  // `widgets.tsx` is a page for developers. Its texts are only examples.
  const sources = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).filter(
    (path) => path.endsWith('.tsx') && !/\.test\.|^widgets/.test(path),
  );
  const unlisted = sources.filter((path) => {
    const listed = everyPromise().filter(({ where }) => path === `${where}.tsx`);
    return PROMISE_PATTERN.test(listed.reduce((rest, { text }) => rest.replaceAll(text, ''), wordsOf(path)));
  });
  expect(unlisted, 'screens with a promise that NEVER_EXPORTED does not list').toEqual([]);
});
