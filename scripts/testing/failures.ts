import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach } from 'vitest';

const FOLDER = 'screens/failed';

/** When a test fails, saves a picture of each open page and prints its path. */
export function keepPicturesOfFailures(openPages: () => Iterable<Page>): void {
  afterEach(async ({ task }) => {
    if (task.result?.state !== 'fail') return;
    const name = task.name.replace(/[^\p{L}\p{N}]+/gu, '-').slice(0, 80);
    mkdirSync(FOLDER, { recursive: true });
    for (const [index, page] of [...openPages()].filter((page) => !page.isClosed()).entries()) {
      const path = join(FOLDER, `${name}${index > 0 ? `-${index + 1}` : ''}.png`);
      // Without this time limit, a page that hangs would hold up the next tests.
      await page.screenshot({ path, timeout: 5000 }).then(
        () => console.error(`When “${task.name}” failed, the page was ${path}`),
        () => undefined,
      );
    }
  });
}
