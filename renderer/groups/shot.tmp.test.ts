import { afterAll, test } from 'vitest';
import { nowIn, openSample } from '../../sample';
import { closeBrowser, openPage } from '../testing/page';
import { answersFrom } from '../testing/program';

const { db, close } = openSample();
afterAll(async () => {
  await closeBrowser();
  close();
});
const OUT = '/tmp/groups-shots/';

test.each([
  ['small-light', { viewport: { width: 1024, height: 700 }, colorScheme: 'light' }],
  ['large-dark', { viewport: { width: 1600, height: 1000 }, colorScheme: 'dark' }],
] as const)('%s', async (name, look) => {
  const { page } = await openPage('index', answersFrom(db), look);
  page.on('pageerror', (e) => console.log('PAGEERROR', e.message));
  page.setDefaultTimeout(8000);
  await page.clock.install({ time: new Date(`${nowIn()}:00`) });
  const button = (n: string) => page.getByRole('button', { name: n, exact: true });
  const shot = async (what: string, fullPage = false) => {
    await page.clock.runFor(400);
    if (fullPage) {
      const h = await page.evaluate(() =>
        Math.max(...[...document.querySelectorAll('*')].map((e) => e.scrollHeight)),
      );
      await page.setViewportSize({ width: look.viewport.width, height: Math.min(h + 80, 4000) });
    }
    await page.screenshot({ path: `${OUT}${name}-${what}.png` });
    if (fullPage) await page.setViewportSize(look.viewport);
  };
  await button('Groups').click();
  await page.getByText('here today').waitFor();
  await shot('maker-empty');
  await button('Generate').click();
  await page.locator('.dealt').waitFor();
  await page.locator('.dealt .chip').nth(2).click();
  await shot('maker', true);
  await page.keyboard.press('3');
  await button('Project').click();
  await shot('wall');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Fair picker' }).click();
  await page.getByText('Recent sessions').waitFor();
  await shot('picker-tab');
  await button('Open the picker…').click();
  await page.getByText(/\d+ in the hat/).waitFor();
  await shot('picker-open');
  for (const key of ['p', 'p', 's', 'p']) {
    await page.keyboard.press(' ');
    await page.locator('.drawn:not(.nobody)').waitFor();
    if (key === 's') await shot('picker-drawn');
    await page.keyboard.press(key);
    await page.locator('.drawn.nobody').waitFor();
  }
  await page.keyboard.press(' ');
  await page.locator('.drawn:not(.nobody)').waitFor();
  await shot('picker');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Class jobs' }).click();
  await page.locator('table.jobs').waitFor();
  await shot('jobs', true);
  await button('Project board').click();
  await shot('jobs-wall');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Pairs & levels' }).click();
  await page.getByText('Cold-call-free').waitFor();
  await page
    .getByRole('button', { name: /^Correct / })
    .first()
    .click();
  await shot('settings', true);
});
