import type { Page } from 'playwright-core';
import type { Figure } from './figure';
import { openGrid, typeScores, withBrowser } from './grid.bench';

const TICKS = 20;

async function startTimer(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Live classroom' }).click();
  await page.getByRole('button', { name: 'Start', exact: true }).click();
}

/** Returns how many milliseconds the page works in each quarter of a second, while nobody touches it. */
async function workPerTick(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
  const before = await worked();
  await page.waitForTimeout(TICKS * 250);
  return (((await worked()) - before) * 1000) / TICKS;
}

/** Measures what a running timer costs the gradebook: only the small timer in the sidebar may render again. */
export default (): Promise<Figure[]> =>
  withBrowser(async (browser) => {
    const untimed = await openGrid(browser);
    const still = await workPerTick(untimed);
    const page = await openGrid(browser);
    await startTimer(page);
    await page.getByRole('button', { name: 'Gradebook' }).click();
    await page.getByRole('grid').focus();
    return [
      {
        what: 'A tick of the timer, in the gradebook',
        value: await workPerTick(page),
        yardstick: { what: 'without a timer', value: still },
        mark: { atMost: 4 },
      },
      {
        what: 'Key to frame in the gradebook while the timer runs, 95th percentile',
        value: await typeScores(page),
        yardstick: { what: 'without a timer', value: await typeScores(untimed) },
        mark: { atMost: 16 },
      },
    ];
  });
