import { afterAll, expect, test } from 'vitest';
import { testDatabase } from '../../main/db/testing';
import { activeYear, createYear } from '../../main/db/year';
import { closeBrowser } from '../testing/page';
import { openAt } from '../testing/screen';

afterAll(closeBrowser);

test('the whole window hears of a new school year at once, while she types on', async () => {
  const db = testDatabase();
  createYear(db, { label: '2026–27', startDate: '2026-08-24', endDate: '2027-06-11' });
  const { button, field, sees, keys, sent } = await openAt('Roster', db);
  await field('First name').fill('Last year’s');
  const readsOfTheWindow = sent('schedule:cycle').length;
  await button('Year & classes').click();
  await expect.poll(() => sent('schedule:cycle').length).toBeGreaterThan(readsOfTheWindow);
  await button('Remove year').click();
  await sees('2026–27 was removed.');

  await field('Label').fill('2027–28');
  await field('First day').fill('2027-08-23');
  await field('Last day').fill('2028-06-09');
  await keys('Enter');
  await sees('Classes in 2027–28');
  const yearId = activeYear(db)?.id;
  await expect.poll(() => sent('todo:overdue-count').at(-1)).toMatchObject({ yearId });

  await button('Roster').click();
  expect(await field('First name').inputValue()).toBe('');
});
