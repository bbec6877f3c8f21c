import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { startProgram } from '../e2e/harness';
import { sql } from '../main/db/sql';
import { registerIpc } from '../main/features';
import { answerCall } from '../main/ipc/door';
import { requireDb, state } from '../main/state';
import { platform } from '../platform';
import { nowIn, openSample } from '../sample';
import { statementsOf } from './database';
import type { Figure } from './figure';
import { withBrowser } from './grid.bench';

const ORIGIN = 'http://orvane.bench';
const ROUNDS = 31;
const PRESSES = 20;
const FEW = 10;
/** It works out a whole year at each opening, and has marks of its own. */
const INSIGHTS = 'Insights';

interface Call {
  channel: string;
  payload: unknown;
}

/** Every screen on six classes of 35 in June: what it asks for when it opens, and how soon it is filled. */
export default async function screens(): Promise<Figure[]> {
  state.platform = platform;
  registerIpc();
  const reads = await withBrowser(async (browser) => {
    const one = await onSample(1, async () => ({
      times: await timeReads(browser),
      statements: await countReads(browser),
      fewStatements: await countReads(browser, FEW),
    }));
    return { ...one, fiveYears: await onSample(5, () => timeReads(browser)) };
  });
  return [
    ...(await timePresses()),
    ...[...reads.fiveYears].map(
      ([screen, value]): Figure => ({
        what: `${screen}: its reads, with five years`,
        value,
        yardstick: { what: 'with one', value: reads.times.get(screen) ?? 0 },
        mark: { times: 1.25 },
      }),
    ),
    {
      what: 'What all screens but Insights ask of the database, for classes of 35',
      value: reads.statements,
      unit: 'statements',
      yardstick: { what: `of ${FEW}`, value: reads.fewStatements },
      mark: { times: 1 },
    },
  ];
}

async function onSample<T>(years: number, work: () => Promise<T>): Promise<T> {
  const { close } = openSample({ size: 'measuring', years });
  try {
    return await work();
  } finally {
    close();
  }
}

/** In milliseconds: the least of many rounds through all screens, which is what the work takes when nothing disturbs it. */
async function timeReads(browser: Browser): Promise<Map<string, number>> {
  const reads = await readsOf(browser);
  const times = new Map<string, number>();
  for (let round = 0; round < ROUNDS; round += 1)
    for (const [screen, calls] of reads) {
      const start = performance.now();
      for (const call of calls) await ask(call);
      times.set(screen, Math.min(times.get(screen) ?? Infinity, performance.now() - start));
    }
  return times;
}

async function countReads(browser: Browser, classSize?: number): Promise<number> {
  if (classSize)
    sql(
      requireDb(),
      `DELETE FROM enrollment WHERE id IN
         (SELECT id FROM (SELECT id, row_number() OVER (PARTITION BY section_id ORDER BY rowid) AS place FROM enrollment)
          WHERE place > ?)`,
    ).run(classSize);
  const reads = await readsOf(browser);
  reads.delete(INSIGHTS);
  let count = 0;
  // Up to its answer a call that only reads never waits.
  for (const call of [...reads.values()].flat()) count += statementsOf(requireDb(), () => void ask(call));
  return count;
}

const ask = ({ channel, payload }: Call) => answerCall({ from: 'main', channel, payload });

/** Opens every screen of the page on the sample, and notes what each asks. */
async function readsOf(browser: Browser): Promise<Map<string, Call[]>> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  await page.clock.setFixedTime(nowIn('measuring'));
  let calls: Call[] = [];
  await page.exposeFunction('answerCall', (channel: string, payload: unknown) => {
    calls.push({ channel, payload });
    return ask({ channel, payload });
  });
  await page.addInitScript(() => {
    const { answerCall: invoke } = window as unknown as Record<string, unknown>;
    Object.assign(window, { pellwick: { events: {}, invoke, on: () => () => {} } });
  });
  await page.route(`${ORIGIN}/**`, (route) => {
    const name = new URL(route.request().url()).pathname;
    const contentType = { html: 'text/html', css: 'text/css', js: 'text/javascript' }[
      name.split('.').at(-1) ?? ''
    ];
    return route.fulfill({ body: readFileSync(join('dist/pages', name)), contentType });
  });
  await page.goto(`${ORIGIN}/index.html`);

  const reads = new Map<string, Call[]>();
  const names = await screenNames(page);
  await fillTime(page, names.at(-1) ?? '');
  for (const screen of names) {
    calls = [];
    await fillTime(page, screen);
    reads.set(screen, calls);
  }
  await page.close();
  return reads;
}

/** In the running program, from the press on a screen's name until it is filled, round after round through them all. */
async function timePresses(): Promise<Figure[]> {
  const { page, quit } = await startProgram({ sample: 'measuring' });
  const times = new Map((await screenNames(page)).map((screen): [string, number[]] => [screen, []]));
  for (let round = 0; round < PRESSES; round += 1)
    for (const [screen, taken] of times) taken.push(await fillTime(page, screen));
  await quit();
  return [...times].map(([screen, taken]) => ({
    what: `${screen}: from the press to the filled screen, 95th percentile`,
    value: taken.toSorted((a, b) => a - b)[Math.ceil(PRESSES * 0.95) - 1] ?? 0,
    ...(screen !== INSIGHTS && { mark: { atMost: 100 } }),
  }));
}

async function screenNames(page: Page): Promise<string[]> {
  const words = page.locator('nav .nav .word');
  await words.first().waitFor();
  return words.allTextContents();
}

/** From the press on its name to the last frame that changed anything, in milliseconds. */
function fillTime(page: Page, screen: string): Promise<number> {
  return page.evaluate(
    (name) =>
      new Promise<number>((resolve) => {
        const entry = [...document.querySelectorAll<HTMLElement>('nav .nav button')].find(
          (button) => button.querySelector('.word')?.textContent === name,
        );
        const pressed = performance.now();
        let filled = pressed;
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => {
          filled = performance.now();
        };
        const done = () => {
          observer.disconnect();
          resolve(filled - pressed);
        };
        let rest = setTimeout(done, 250);
        const observer = new MutationObserver(() => {
          requestAnimationFrame(() => port2.postMessage(null));
          clearTimeout(rest);
          rest = setTimeout(done, 250);
        });
        observer.observe(document, { subtree: true, childList: true, characterData: true });
        entry?.click();
      }),
    screen,
  );
}
