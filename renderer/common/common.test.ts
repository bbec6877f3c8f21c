import type { Page } from 'playwright-core';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { closeBrowser, openPage, openScreen } from '../testing/page';

/** Tests the widgets in a browser, by mouse and keyboard, on the page that shows them all. */

let page: Page;
const light = () => page.getByRole('region', { name: 'light' });
const button = (name: string) => light().getByRole('button', { name });
const focusedId = () => page.evaluate(() => document.activeElement?.id);

beforeEach(async () => {
  ({ page } = await openPage('widgets'));
  return () => page.context().close();
});
afterAll(closeBrowser);

test('a button that cannot act says why, leads to the field, and acts once the field is filled', async () => {
  const add = button('Add class');
  const reason = 'This class still needs a name.';
  const described = () =>
    add.evaluate((it) => document.getElementById(it.getAttribute('aria-describedby') ?? '')?.textContent);

  for (let press = 0; press < 3; press += 1) await add.click();
  expect(await described()).toBe(`${reason} (3)`);
  expect(await focusedId()).toBe('light-new-name');
  expect(await light().getByText('was added').count()).toBe(0);

  await page.keyboard.type('Room 14');
  expect(await described()).toBeUndefined();
  await page.keyboard.press('Enter');
  await light().getByText('Room 14 was added.').waitFor();
});

test('a failed press answers beside its control, keeps the focus, and goes with the next press', async () => {
  const answer = light().getByText('That grading period is no longer here.').first();
  const save = button('Save, refused');
  await save.focus();
  await save.evaluate((it: HTMLButtonElement) => {
    const note = () => it.disabled && document.body.setAttribute('data-was-disabled', '');
    new MutationObserver(note).observe(it, { attributeFilter: ['disabled'] });
  });
  await page.keyboard.press('Enter');
  await answer.waitFor();
  expect(await page.locator('body[data-was-disabled]').count()).toBe(1);
  await page.waitForFunction(() => document.activeElement?.textContent === 'Save, refused');
  const line = save.locator('xpath=../..').locator('.reason-line');
  expect(await line.textContent()).toBe('That grading period is no longer here.');

  await button('Print, done').click();
  await page.waitForFunction((it) => it?.textContent === '', await line.elementHandle());
});

test('the panel asks for what is missing and runs with what was typed', async () => {
  await button('Ask for a reason…').click();
  const panel = page.getByRole('dialog', { name: 'Before removing a student' });
  const confirm = panel.getByRole('button', { name: 'Remove Ify' });
  expect(await focusedId()).toBe('light-why');
  await panel.getByText('This still needs a reason and a date.').waitFor();

  await page.keyboard.type('refuse');
  await confirm.click();
  expect(await focusedId()).toBe('light-when');
  await page.keyboard.type('10132026');
  await page.keyboard.press('Enter');
  await panel.getByText('That student is no longer here.').waitFor();

  await panel.getByLabel('Why?').fill(' moved ');
  await page.keyboard.press('Enter');
  await light()
    .getByText(JSON.stringify({ 'light-why': ' moved ', 'light-when': '2026-10-13', 'light-more': '' }))
    .waitFor();
  expect(await panel.count()).toBe(0);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Ask for a reason…');
});

test('typed work is lost only to the button that says so', async () => {
  const open = () => button('Ask for a reason…').click();
  const panel = page.getByRole('dialog', { name: 'Before removing a student' });
  await open();
  await page.keyboard.press('Escape');
  expect(await panel.count()).toBe(0);

  await open();
  await page.keyboard.type('moved');
  await page.keyboard.press('Escape');
  await panel.getByText('What you typed here goes with it. Nothing has been saved.').waitFor();
  await page.keyboard.press('Escape');
  expect(await focusedId()).toBe('light-why');
  expect(await panel.getByLabel('Why?').inputValue()).toBe('moved');

  await page.keyboard.press('Escape');
  await panel.getByRole('button', { name: 'Leave it' }).click();
  await open();
  expect(await panel.getByLabel('Why?').inputValue()).toBe('');
});

test('a panel without fields leaves the focus, Tab leads into it, and it may ask the next question', async () => {
  const opener = button('Ask twice…');
  await opener.click();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  expect(await focused()).toBe('Ask twice…');
  // The button still has the focus. One more Enter must not ask the same question twice.
  await page.keyboard.press('Enter');
  await button('Change my mind').click();
  expect(await page.getByRole('dialog').count()).toBe(0);

  await opener.click();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toBe('Change my mind');
  // A click beside the controls focuses the panel itself. Shift+Tab does not leave the panel from there either.
  await page.getByRole('heading', { name: 'Change the folder?' }).click();
  await page.keyboard.press('Shift+Tab');
  expect(await focused()).toBe('Change my mind');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog', { name: 'Before removing a student' }).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(1);
});

test('a form that opens gives the focus back, and a row that goes hands it on', async () => {
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  await button('Correct this class…').click();
  expect(await focusedId()).toBe('light-room-name');
  await page.keyboard.press('Enter');
  await expect.poll(focused).toBe('Correct this class…');
  await page.keyboard.press('Space');
  await page.keyboard.press('Escape');
  await expect.poll(focused).toBe('Correct this class…');
  await page.keyboard.press('Enter');
  await page.keyboard.type('a');
  await page.keyboard.press('Escape');
  await light().getByText('Leave this without finishing?').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(focusedId).toBe('light-room-name');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(focused).toBe('Correct this class…');

  await light().locator('#light-new-name').fill('Room 14');
  await page.keyboard.press('Enter');
  await button('Remove class').nth(1).press('Enter');
  // The next row has the focus, not its button: there, one more Enter would remove that row as well.
  await expect.poll(focused).toMatch(/^Room 12/);
  await button('Remove class').press('Enter');
  await light().getByText('Room 12 has 26 children on its roll.').waitFor();
  expect(await light().getByText('was added').count()).toBe(0);
});

test('half a date stays in its field', async () => {
  const date = light().getByLabel('Date', { exact: true });
  const works = (what: string) => light().getByText(`the screen works with ${what}`).waitFor();
  await date.focus();
  await page.keyboard.type('1014');
  await works('2026-10-14');
  await page.keyboard.type('20');
  await works('2026-10-14');
  await page.keyboard.type('27');
  await works('2027-10-14');

  await page.keyboard.press('Backspace');
  expect(await date.inputValue()).toBe('');
  await works('2027-10-14');
  await date.blur();
  expect(await date.inputValue()).toBe('2027-10-14');
  await date.fill('');
  await works('no date');

  await date.focus();
  await page.keyboard.type('10142026');
  // After Enter, typing starts at the month again: if a date was refused, the teacher types a whole new one.
  await page.keyboard.press('Enter');
  await page.keyboard.type('11052026');
  await works('2026-11-05');
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.matches('[type=checkbox]'))).toBe(true);
  const { x, y, width } = (await date.boundingBox()) ?? { x: 0, y: 0, width: 0 };
  await page.mouse.click(x + width - 14, y + 14);
  await page.waitForFunction(() => document.querySelector('#light-date:open'));
});

test('arrow keys go through tabs, Escape closes what covers the window', async () => {
  await light().getByRole('tab', { name: 'Math' }).focus();
  await page.keyboard.press('ArrowLeft');
  expect(
    await light()
      .getByRole('tab', { name: 'Science', selected: true })
      .evaluate((it) => it === document.activeElement),
  ).toBe(true);

  await page.evaluate(() => {
    window.addEventListener('keydown', () => document.body.setAttribute('data-heard', ''));
  });
  await button('Cover the window…').click();
  await page.getByRole('dialog', { name: 'The name drawn' }).waitFor();
  await page.keyboard.press('Escape');
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(await page.locator('body[data-heard]').count()).toBe(0);
});

test('the newest answer for what is chosen now wins, and a failure keeps what is there', async () => {
  const answer: Record<string, (students: unknown) => void> = {};
  let refuse = false;
  const { page } = await openScreen('testing/loading', 'Loading', {
    'roster:list': ({ sectionId }: { sectionId: string }) => {
      if (refuse) throw new Error('Not now.');
      return new Promise((resolve) => {
        answer[sectionId] = resolve;
      });
    },
  });
  const shows = (state: object) => page.getByText(JSON.stringify(state), { exact: true }).waitFor();
  await shows({ error: null, loading: false });
  await page.getByText('a', { exact: true }).click();
  await page.getByText('b', { exact: true }).click();
  await expect.poll(() => Object.keys(answer).length).toBe(2);
  answer.b?.('in b');
  await shows({ data: 'in b', error: null, loading: false });
  answer.a?.('in a');
  refuse = true;
  await page.getByText('again').click();
  await shows({ data: 'in b', error: 'Not now.', loading: false });

  // The teacher comes back to class b before class a has answered. She may have changed b since, so its old answer is not
  // shown.
  refuse = false;
  await page.getByText('a', { exact: true }).click();
  await page.getByText('b', { exact: true }).click();
  await shows({ error: null, loading: true });
  await page.context().close();
});
