import { afterAll, expect, test } from 'vitest';
import { classroom, testDatabase } from '../../main/db/testing';
import { activeYear, createYear } from '../../main/db/year';
import { closeBrowser } from '../testing/page';
import { late } from '../testing/program';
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

test('a corrected class is shown as it is now before it can be corrected again', async () => {
  const db = testDatabase();
  const { sectionId } = classroom(db);
  const { answers, page, button, field, sees, keys } = await openAt('Year & classes', db);
  const name = field('Class name').first();
  await button('Correct this class…').click();
  await name.fill('Room 14');
  const { 'section:list': read } = answers;
  const reading = late(answers, 'section:list');
  await keys('Enter');
  await expect.poll(reading.count).toBeGreaterThan(0);
  expect(await button('Correct this class…').count()).toBe(0);
  Object.assign(answers, { 'section:list': read });
  reading.letGo();
  await sees('Room 14');
  await button('Correct this class…').click();
  expect(await name.inputValue()).toBe('Room 14');
  await page.getByLabel('Grade level').first().selectOption('5');
  await button('Save the class').click();
  await expect
    .poll(() => db.prepare('SELECT name, grade_level FROM section WHERE id = ?').get(sectionId))
    .toEqual({ name: 'Room 14', grade_level: '5' });
});
