import type { Browser, Page } from 'playwright-core';
import { IPC } from '#shared/ipc/channels';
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
import { openMainPage } from './page';

const ROUNDS = 15;
const PRESSES = 20;
const FEW = 10;
/** `fillTime` makes this call to learn that main has answered all calls before it. No screen makes it when it opens. */
const PROBE = IPC.appStatus;
/** Insights computes a whole year whenever it opens, so it has limits of its own. */
const INSIGHTS = 'Insights';

interface Call {
  channel: string;
  payload: unknown;
}

/** The calls of each screen, by its name. */
type Reads = Map<string, Call[]>;

/** Measures every screen with six classes of 35 in June: the calls that it makes as it opens, and how soon it is filled. */
export default async function screens(): Promise<Figure[]> {
  state.platform = platform;
  registerIpc();
  const reads = await withBrowser(async (browser) => {
    const one = await onSample(1, async () => {
      const all = await readsOf(browser);
      const times = await timeReads(all);
      const statements = countStatements(all);
      leaveInEachClass(FEW);
      return { times, statements, fewStatements: countStatements(await readsOf(browser)) };
    });
    return { ...one, fiveYears: await onSample(5, async () => timeReads(await readsOf(browser))) };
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
      // More than 1: if two children in a list have the same name, one more statement reads their classes.
      mark: { times: 1.02 },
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

/**
 * Returns the shortest time of each screen in many rounds, in milliseconds. The longer times come from other work on the
 * computer.
 */
async function timeReads(reads: Reads): Promise<Map<string, number>> {
  const times = new Map<string, number>();
  for (let round = 0; round < ROUNDS; round += 1)
    for (const [screen, calls] of reads) {
      const start = performance.now();
      for (const call of calls) await ask(call);
      times.set(screen, Math.min(times.get(screen) ?? Infinity, performance.now() - start));
    }
  return times;
}

function countStatements(reads: Reads): number {
  const calls = [...reads].flatMap(([screen, asked]) => (screen === INSIGHTS ? [] : asked));
  // A call that only reads does not wait for anything, so all its statements have run when `ask` returns.
  return calls.reduce((count, call) => count + statementsOf(requireDb(), () => void ask(call)), 0);
}

function leaveInEachClass(children: number): void {
  sql(
    requireDb(),
    `DELETE FROM enrollment WHERE id IN
       (SELECT id FROM (SELECT id, row_number() OVER (PARTITION BY section_id ORDER BY rowid) AS place FROM enrollment)
        WHERE place > ?)`,
  ).run(children);
}

const ask = ({ channel, payload }: Call) => answerCall({ from: 'main', channel, payload });

/** Opens every screen with the sample, and returns the calls that each one makes. */
async function readsOf(browser: Browser): Promise<Reads> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 860 } });
  await page.clock.setFixedTime(nowIn('measuring'));
  let calls: Call[] = [];
  await page.exposeFunction('answerCall', (channel: string, payload: unknown) => {
    if (channel !== PROBE) calls.push({ channel, payload });
    return ask({ channel, payload });
  });
  await page.addInitScript(() => {
    const { answerCall: invoke } = window as unknown as Record<string, unknown>;
    Object.assign(window, { pellwick: { events: {}, invoke, on: () => () => {} } });
  });
  await openMainPage(page);

  const reads: Reads = new Map();
  const names = await screenNames(page);
  const open = async (screen: string) => {
    calls = [];
    await fillTime(page, screen);
    // The numbers in the sidebar are read a moment after the screen.
    await page.waitForTimeout(300);
    return calls;
  };
  await open(names.at(-1) ?? '');
  for (const screen of names) reads.set(screen, await open(screen));
  await page.close();
  return reads;
}

/** Measures in the running program how long each screen takes from the press on its name until it is filled. */
async function timePresses(): Promise<Figure[]> {
  const { page, quit } = await startProgram({ sample: 'measuring' });
  const screens = (await screenNames(page)).filter((screen) => screen !== INSIGHTS);
  const times = new Map(screens.map((screen): [string, number[]] => [screen, []]));
  for (let round = 0; round < PRESSES; round += 1)
    for (const [screen, taken] of times) taken.push(await fillTime(page, screen));
  await quit();
  return [...times].map(([screen, taken]) => ({
    what: `${screen}: from the press to the filled screen, 95th percentile`,
    value: taken.toSorted((a, b) => a - b)[Math.ceil(PRESSES * 0.95) - 1] ?? 0,
    mark: { atMost: 60 },
  }));
}

async function screenNames(page: Page): Promise<string[]> {
  const words = page.locator('nav .nav .word');
  await words.first().waitFor();
  return words.allTextContents();
}

/**
 * Returns the milliseconds from the press on a screen's name to the last frame that changed anything. Main answers calls in
 * order. So once it has answered the probe, and the next frames change nothing, the screen has all its data.
 */
function fillTime(page: Page, screen: string): Promise<number> {
  return page.evaluate(
    async ([name, probe]) => {
      const entry = [...document.querySelectorAll<HTMLElement>('nav .nav button')].find(
        (button) => button.querySelector('.word')?.textContent === name,
      );
      let changes = 0;
      let filled = 0;
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        filled = performance.now();
      };
      const observer = new MutationObserver(() => {
        changes += 1;
        requestAnimationFrame(() => port2.postMessage(null));
      });
      observer.observe(document, { subtree: true, childList: true, characterData: true });
      const pressed = performance.now();
      entry?.click();
      let seen: number;
      do {
        seen = changes;
        await window.pellwick.invoke(probe, undefined);
        for (let frame = 0; frame < 4; frame += 1) await new Promise(requestAnimationFrame);
      } while (changes > seen);
      observer.disconnect();
      return Math.max(0, filled - pressed);
    },
    [screen, PROBE] as const,
  );
}
