import { afterAll, test } from 'vitest';
import { classroom, testDatabase } from '../../main/db/testing';
import { closeBrowser, openScreen } from '../testing/page';
import { answersFrom } from '../testing/program';

afterAll(closeBrowser);

async function openImport() {
  const db = testDatabase();
  classroom(db);
  const { page } = await openScreen('roster/screen', 'Roster', answersFrom(db));
  await page.getByRole('button', { name: 'Import a list…' }).click();
  return page;
}

test('a list is added as it stands in the box, down to the last key', async () => {
  const page = await openImport();
  await page.keyboard.insertText('Mia Che');
  const add = page.getByRole('button', { name: 'Add 1 student' });
  await add.waitFor();
  await add.evaluate(async (button: HTMLElement) => {
    document.execCommand('insertText', false, 'n');
    // The box shows the key; the preview is still being read.
    await Promise.resolve();
    button.click();
  });
  await page.getByRole('button', { name: 'Open Mia Chen' }).waitFor();
});

test('the office’s table is led from the list of names to where its columns are read', async () => {
  const page = await openImport();
  await page.keyboard.insertText(
    'Room 12\nLast Name\tFirst Name\tDOB\nChen\tMia\t3/14/2017\nLi\tBo\t3/4/2017',
  );
  await page.getByText('These lines have columns.').getByRole('button', { name: 'Paste a CSV' }).click();
  await page.getByText('Left out, since it stands above that row: “Room 12”.').waitFor();
  await page.getByText('Bo Li · 2017-03-04').waitFor();
  await page.locator('#import-text:focus').waitFor();
  await page.getByRole('button', { name: 'Add 2 students' }).click();
  await page.getByRole('button', { name: 'Open Mia Chen' }).waitFor();
});
