import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openScreen } from '../testing/page';

afterAll(closeBrowser);

test('what was left half typed comes back with its child, until it is sent; a passphrase never does', async () => {
  let refusal: string | null = 'The disk is full.';
  const { page, calls, settled } = await openScreen('testing/notes', 'Notes', {
    'note:add': () => {
      if (refusal) throw new Error(refusal);
    },
  });
  const turnTo = (child: string) => page.getByRole('button', { name: child, exact: true }).click();
  const note = page.getByLabel('Note').filter({ visible: true });
  /** Opens the other child, whose note is empty, and comes back. Returns the text of the first child's note. */
  const afterALook = async () => {
    await turnTo('Benny');
    expect(await note.inputValue()).toBe('');
    await turnTo('Ana');
    return note.inputValue();
  };

  await note.fill('Reads to her br');
  expect(await afterALook()).toBe('Reads to her br');
  // The note has the focus again, so the teacher can type on at once.
  await page.keyboard.type('other');
  await page.keyboard.press('Enter');
  await page.getByText('The disk is full.').waitFor();
  expect(await afterALook()).toBe('Reads to her brother');
  // The next press removes the message, but the note is still unsaved.
  await page.getByRole('button', { name: 'Pin' }).filter({ visible: true }).click();
  await page.getByText('The disk is full.').waitFor({ state: 'detached' });
  expect(await afterALook()).toBe('Reads to her brother');

  refusal = null;
  await page.keyboard.press('Enter');
  await page.getByText('The disk is full.').waitFor({ state: 'detached' });
  await expect.poll(() => calls.length).toBe(2);
  await settled();
  expect(await afterALook()).toBe('');

  await note.fill('secret');
  await page.getByLabel('Passphrase').fill('correct horse');
  expect(await afterALook()).toBe('');
});
