import { afterAll, expect, test } from 'vitest';
import { createSection } from '../../main/db/year';
import { testGradebook } from '../../main/gradebook/testing';
import { closeBrowser, openPage } from '../testing/page';
import { answersFrom } from '../testing/program';

afterAll(closeBrowser);

test('every screen opens in the class she chose last, and in the grading period of today', async () => {
  const { db, yearId, addPeriod } = testGradebook();
  addPeriod('Q2', '2026-11-15', '2027-01-31');
  addPeriod('Q3', '2027-02-01', '2027-04-10');
  createSection(db, { yearId, name: 'Room 14', gradeLevel: '4', isHomeroom: true });
  const { page } = await openPage('index', answersFrom(db));
  page.setDefaultTimeout(15_000);
  await page.clock.setFixedTime('2026-12-08T08:00:00');
  // The checklist would take the place of whatever was chosen before it came.
  await page.locator('main.content:not(.waiting)').waitFor();
  const open = async (screen: string) => {
    await page.getByRole('button', { name: screen, exact: true }).click();
    await page.getByRole('heading', { level: 1, name: screen }).waitFor();
  };
  const chosen = (label: string) =>
    page.getByLabel(label, { exact: true }).locator('option:checked').innerText();

  await open('Attendance');
  await page.getByLabel('Class', { exact: true }).selectOption('Room 14');
  for (const screen of ['Gradebook', 'Documents', 'Conferences']) {
    await open(screen);
    expect([screen, await chosen('Class'), await chosen('Grading period')]).toEqual([
      screen,
      'Room 14',
      'Q2',
    ]);
  }
  // What she chose in the gradebook holds as well.
  await open('Gradebook');
  await page.getByLabel('Class', { exact: true }).selectOption('Room 12');
  await open('Attendance');
  expect(await chosen('Class')).toBe('Room 12');
});
