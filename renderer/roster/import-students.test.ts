import { afterAll, expect, test } from 'vitest';
import { classroom, testDatabase } from '../../main/db/testing';
import { type Answers, closeBrowser, openScreen } from '../testing/page';
import { answersFrom, late } from '../testing/program';

afterAll(closeBrowser);

async function openImport(change?: (answers: Answers) => void) {
  const db = testDatabase();
  classroom(db);
  const answers = answersFrom(db);
  change?.(answers);
  const { page } = await openScreen('roster/screen', 'Roster', answers);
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

test('nobody is added before it is known who is on file', async () => {
  let known: ReturnType<typeof late> | undefined;
  const page = await openImport((answers) => {
    known = late(answers, 'import:existing');
  });
  await page.keyboard.insertText('Ana\tAlvarez');
  await page.getByText('These lines have columns.').waitFor();
  expect(await page.getByRole('button', { name: /^Add / }).count()).toBe(0);
  known?.letGo();
  await page.getByText('possible duplicate — Ana Alvarez already exists').waitFor();
});
