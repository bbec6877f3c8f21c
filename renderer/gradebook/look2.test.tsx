import { afterAll, test } from 'vitest';
import { closeBrowser, openPage } from '../testing/page';
import { answersFrom } from '../testing/program';
import { mockClass } from './look.test';

afterAll(closeBrowser);
test('look2', async () => {
  const book = mockClass();
  const { page } = await openPage('index', answersFrom(book.db), { colorScheme: 'light' });
  await page.getByRole('button', { name: 'Gradebook' }).click();
  await page.waitForSelector('.scores');
  await page.locator('.scores tbody tr').nth(11).locator('td').nth(13).click();
  await page.keyboard.type('31');
  await page.screenshot({ path: '/tmp/gblook/l2.png' });
  await page.keyboard.press('Enter');
  console.log((await page.locator('.scores').ariaSnapshot()).split('\n').slice(0, 30).join('\n'));
  const cdp = await page.context().newCDPSession(page);
  const { nodes } = await cdp.send('Accessibility.getFullAXTree');
  const counts: any = {};
  for (const n of nodes) counts[n.role?.value] = (counts[n.role?.value] ?? 0) + 1;
  console.log(counts);
  console.log(
    nodes
      .filter((n) => n.role?.value === 'gridcell')
      .slice(0, 20)
      .map((n) => n.name?.value),
  );
}, 60000);
