import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openPage } from '../testing/page';

afterAll(closeBrowser);

test('a low window holds every entry of the sidebar, the timer and the foot', async () => {
  const { page } = await openPage(
    'testing/stand-ins',
    { 'app:status': () => ({ status: 'ready', appVersion: '1.0.7', concealed: false }) },
    { viewport: { width: 1024, height: 700 } },
  );
  const nav = page.locator('.nav');
  await nav.getByRole('button', { name: 'Settings' }).waitFor();
  expect(await nav.getByRole('button').count()).toBe(23);
  await page.locator('.side-foot').evaluate((foot) => {
    foot.insertAdjacentHTML(
      'afterbegin',
      '<button class="timer-chip"><b>4:32</b><span>Clean up</span></button>',
    );
  });
  // The lowest window that has to hold everything, and the one of an ordinary laptop.
  for (const height of [700, 768]) {
    await page.setViewportSize({ width: 1366, height });
    const { hidden, lowest } = await nav.evaluate((list) => ({
      hidden: list.scrollHeight - list.clientHeight,
      lowest: document.querySelector('.version')?.getBoundingClientRect().bottom ?? 0,
    }));
    expect(hidden).toBeLessThanOrEqual(0);
    expect(lowest).toBeLessThanOrEqual(height);
  }

  // The same laptop with its display scaled to 125 % and 150 %: the list scrolls, and the urgent buttons stay in sight.
  for (const [width, height] of [
    [1093, 599],
    [911, 496],
  ] as const) {
    await page.setViewportSize({ width, height });
    const hide = await page.getByRole('button', { name: 'Hide screen' }).boundingBox();
    expect((hide?.y ?? height) + (hide?.height ?? 0)).toBeLessThanOrEqual(height);
    await nav.getByRole('button', { name: 'Settings' }).click();
  }
});
