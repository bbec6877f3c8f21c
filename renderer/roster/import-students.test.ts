import { afterAll, test } from 'vitest';
import { classroom, testDatabase } from '../../main/db/testing';
import { closeBrowser, openScreen } from '../testing/page';
import { answersFrom } from '../testing/program';

afterAll(closeBrowser);

test('a list is added as it stands in the box, down to the last key', async () => {
  const db = testDatabase();
  classroom(db);
  const { page } = await openScreen('roster/screen', 'Roster', answersFrom(db));
  await page.getByRole('button', { name: 'Import a list…' }).click();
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
