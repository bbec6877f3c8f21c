import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closeBrowser, openPage } from '../testing/page';

/** Sends the form “Add a lesson” on the page of widgets, with the mistakes of a tired person. */

let page: Page;
beforeAll(async () => {
  ({ page } = await openPage('widgets'));
});
afterAll(closeBrowser);

const id = (name: string) => `#light-lesson-${name}`;
const saidUnder = (name: string) => page.locator(`${id(name)}-wrong`);
const send = () => page.locator(id('topic')).press('Enter');
const focused = () => page.evaluate(() => `#${document.activeElement?.id}`);

test('every field says what is wrong with it, once the form is sent, and the first one is gone to', async () => {
  await page.locator(id('date')).focus();
  expect(await page.locator('[id^="light-lesson"][id$="-wrong"]').count()).toBe(0);
  await page.keyboard.type('1014');
  await page.getByRole('region', { name: 'light' }).getByRole('button', { name: 'Add lesson' }).click();
  const said = (name: string) => saidUnder(name).textContent();
  expect({
    topic: await said('topic'),
    seats: await said('seats'),
    date: await said('date'),
    end: await said('end'),
  }).toEqual({
    topic: 'A lesson needs a topic.',
    seats: 'Type a whole number from 0 to 40.',
    date: 'That is not a whole date. It needs a month, a day that this month has, and a year of four digits.',
    end: '“Ends” has to be later than “Starts”.',
  });
  expect(await saidUnder('start').count()).toBe(0);
  expect(await focused()).toBe(id('topic'));
});

test('what was said goes as soon as it is no longer true, and the form is sent when nothing is left', async () => {
  await page.locator(id('topic')).fill('Long division');
  await page.getByText('This is 1 character too long. There is room for 12.').waitFor();
  await page.locator(id('topic')).fill('Fractions');
  await saidUnder('topic').waitFor({ state: 'detached' });
  await page.locator(id('start')).fill('09:30');
  await saidUnder('end').waitFor({ state: 'detached' });
  await page.locator(id('end')).focus();
  await page.keyboard.press('Backspace');
  await page.locator(id('seats')).fill('');
  await page.locator(id('date')).fill('');
  await send();
  await page.getByText('That time is not complete.').waitFor();
  expect(await saidUnder('seats').textContent()).toBe('Type a number.');
  expect(await saidUnder('date').textContent()).toBe('Choose a date.');
  expect(await focused()).toBe(id('seats'));

  await page.locator(id('seats')).fill('2,4');
  await page.getByText('Type a whole number, such as 12.').waitFor();
  await page.locator(id('seats')).fill('24');
  await page.locator(id('date')).fill('2026-10-14');
  await page.locator(id('end')).fill('10:00');
  await send();
  await page.getByText('Sent 1: Fractions 24 2026-10-14 09:30 10:00').waitFor();
});
