/* biome-ignore-all lint/style/noRestrictedImports: runs in Node, for the tests. */
import { afterAll, expect, test } from 'vitest';
import type { Reply } from '#shared/ipc/contract';
import { openSample } from '../../sample';
import { accessibilityFaults } from '../testing/accessibility';
import { closeBrowser, openPage } from '../testing/page';
import { answersFrom } from '../testing/program';

const { db, close } = openSample();
afterAll(async () => {
  await closeBrowser();
  close();
});

test('finds a file in the whole cabinet, takes it off the lists and destroys it', async () => {
  const { page } = await openPage('index', answersFrom(db));
  const sees = (text: string | RegExp) => page.getByText(text).first().waitFor();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const why = async (reason: string, confirm: string) => {
    await page.getByRole('textbox', { name: /^Why/ }).fill(reason);
    await press(confirm);
  };
  await press('Files');
  await sees('17 files');
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.getByLabel('Search').fill('asthma!');
  await sees('text “asthma!”');
  await press('Clear the search');
  await page.getByLabel('Search').fill('ASTHMA');
  await sees('1 file');
  await press('Remove…');
  await why('Out of date', 'Remove this file');
  await sees(/^Taken off the list\. It is under Removed files/);

  await page.getByLabel('Removed files').check();
  await sees('3 removed files');
  expect(await accessibilityFaults(page)).toEqual([]);
  const row = page.getByRole('row', { name: /Asthma/ });
  await row.getByRole('button').click();
  await sees(/^It was filed under .*; it goes from every list\.$/);
  await why('The family asked', 'Destroy this file');
  await sees(/^Asthma action plan\.pdf is destroyed/);
  await row.getByText('The family asked').waitFor();
  expect(await row.getByRole('button').count()).toBe(0);
});

test('says how many files there are, and reads the older ones as she scrolls there', async () => {
  const answers = answersFrom(db);
  const search = answers['files:search'];
  answers['files:search'] = async (query) => {
    const found = (await search?.({})) as Reply<'files:search'>;
    const all = Array.from({ length: 100 }, (_, n) => ({
      ...found.attachments[0],
      id: `${n}`,
      name: `Slip ${n}`,
    }));
    return { attachments: all.slice(0, (query as { limit?: number }).limit), count: all.length };
  };
  const { page } = await openPage('index', answers);
  await page.getByRole('button', { name: 'Files', exact: true }).click();
  await page.getByText('100 files').waitFor();
  expect(await page.getByText(/^Slip/).count()).toBeLessThan(100);
  await page.getByText('Slip 30').scrollIntoViewIfNeeded();
  await page.getByText('Slip 99').waitFor();
});

test('files a document under one more child without losing the tags that are being typed', async () => {
  const { page } = await openPage('index', answersFrom(db));
  const press = (name: RegExp) => page.getByRole('button', { name }).click();
  await press(/^Open Eli/);
  await page.getByRole('tab', { name: 'Files' }).click();
  await press(/^Correct the filing of Custody order/);
  const tags = page.getByLabel('Tags', { exact: true });
  await tags.fill('Custody, court, custody');
  await page.getByLabel('Also file it under').fill('Zo');
  await page.getByRole('option', { name: /under Zoë/ }).click();
  await page.getByText(/^Filed for that child too/).waitFor();
  expect(await tags.inputValue()).toBe('Custody, court, custody');
  await press(/^Save these tags/);
  await page.getByText('Tags corrected.').waitFor();
  const row = page.getByRole('listitem').filter({ hasText: 'Custody order' });
  await row.getByText('shared with: Eli, Charlie, Zoë').waitFor();
  expect(await row.locator('.tag').allTextContents()).toEqual(['court', 'custody']);
});
