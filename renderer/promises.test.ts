import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { everyPromise, PROMISE_PATTERN } from '#shared/export/fields';

it('promises that something stays in the program only where that is kept', () => {
  // The page of widgets is for developers, and only shows what such words look like.
  const sources = readdirSync(import.meta.dirname, { recursive: true, encoding: 'utf8' }).filter(
    (path) => path.endsWith('.tsx') && !/\.test\.|^widgets/.test(path),
  );
  const unknown = sources.filter((path) => {
    const text = readFileSync(join(import.meta.dirname, path), 'utf8').replace(/\s+/g, ' ');
    return PROMISE_PATTERN.test(
      everyPromise().reduce((rest, promise) => rest.replaceAll(promise.text, ''), text),
    );
  });
  expect(unknown, 'screens with a promise that NEVER_EXPORTED does not list').toEqual([]);
});
