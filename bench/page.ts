/*
 * Lets a browser load the built pages with no server, by answering each request to a made-up
 * origin from the disk.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';

const ORIGIN = 'http://orvane.bench';

/** Opens the built main page in a browser, without the program. */
export async function openMainPage(page: Page): Promise<void> {
  // Has to be in place before `goto`. The path `/index.html` is read from `dist/pages/index.html`
  // and sent as `text/html`.
  await page.route(`${ORIGIN}/**`, (route) => {
    const name = new URL(route.request().url()).pathname;
    const contentType = { html: 'text/html', css: 'text/css', js: 'text/javascript' }[
      name.split('.').at(-1) ?? ''
    ];
    return route.fulfill({ body: readFileSync(join('dist/pages', name)), contentType });
  });
  await page.goto(`${ORIGIN}/index.html`);
}
