import { afterAll, expect, test } from 'vitest';
import { TUESDAY, testPullouts } from '../../main/pullout/testing';
import { rotation, usualDay } from '../../main/schedule/testing';
import { closeBrowser } from '../testing/page';
import { openAt } from '../testing/screen';

afterAll(closeBrowser);

test('whoever does not close over half typed words is led to them, wherever they are out of sight', async () => {
  const { db, yearId } = testPullouts();
  usualDay(db, yearId);
  rotation(db, yearId);
  const { page, button, field } = await openAt('Schedule', db, { now: `${TUESDAY}T09:50:00` });
  const isAt = (words: string) =>
    expect.poll(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe(words);
  const keepsWorkingOn = async (words: string) => {
    await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })));
    // A form that asks the same has a button with the same name. This one is in the question that comes up in a moment.
    await page.getByRole('dialog', { name: 'Before Orvane closes' }).getByText('Keep working on it').click();
    await isAt(words);
    await page.keyboard.press('Control+a');
    await page.keyboard.press('Backspace');
  };

  await button('Open timetable setup…').click();
  await field('New template').fill('Early rel');
  await button('Done with setup').click();
  await button('Roster').click();
  await keepsWorkingOn('Early rel');

  await button('Roster').click();
  await field('First name').fill('Tom');
  await page
    .getByRole('button', { name: /^Open / })
    .first()
    .click();
  await keepsWorkingOn('Tom');

  await page
    .getByRole('button', { name: /^Open / })
    .first()
    .click();
  await page.getByRole('tab', { name: 'Notes' }).click();
  await field('New note').fill('Likes to si');
  await page.getByRole('tab', { name: 'Overview' }).click();
  await keepsWorkingOn('Likes to si');

  // Escape already makes this form ask whether to leave it. The question hides its fields.
  await button('Edit details…').click();
  await field('Legal first name').fill('Joh');
  await page.keyboard.press('Escape');
  await keepsWorkingOn('Joh');

  // The first click shows Roster again, with the profile that was open there. The second one has to be ignored: on Roster,
  // the same button leads back to the list of children.
  await page.keyboard.type('John');
  await button('Gradebook').click();
  await button('Roster').dblclick();
  await isAt('John');
});
