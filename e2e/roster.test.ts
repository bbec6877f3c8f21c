import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './harness';
import { addClass, setUp, teacherAt } from './teacher';

/** A teacher's first days with her class list. */

test('sets up her year and her class, and pastes the list from the office', async () => {
  const { goTo, keys, press, fill, type, sees, isAt } = await openProgram();
  await press('Not done · Add your school year');
  await isAt('Label');
  await type('2026–27');
  await type('08242026', 'First day');
  await type('06112027', 'Last day');
  await press('Add school year');
  await sees('Grading periods in 2026–27');
  // The focus goes on to the next form only in the frame after the answer.
  await isAt('Class name');
  await press('Remove period…');
  await press('Remove Q1');
  await sees('Part of this year has no grading period.');
  // The focus is now next to the removed row.
  await isAt(/^Q2 /);

  await fill('Class name', 'Room 12');
  await type('4', 'Grade level');
  await press('Add class');
  await sees('homeroom · numeric');

  await press('Roster');
  await press('Import a list…');
  await isAt('One name per line');
  await goTo('Paste a list');
  await keys('ArrowRight');
  const office = `\uFEFF"Last Name";"First Name";"DOB"\r\nO'Neill;Siobhán;2016-03-04\r\n"van der Berg";José;\r\n李;小龙;`;
  await fill('CSV, including its header row', `${office}\r\nTotal: 3;;\r\n`);
  await press('Add 3 students');
  await sees('1 row cannot be added as it stands.');
  await fill('CSV, including its header row', office);
  await press('Add 3 students');
  await sees('3 students');
  await isAt('Import a list…');
  await press('Open José van der Berg');
});

test('keeps what she learns about a child where nobody can miss it', async () => {
  const { page, keys, press, fill, type, sees, isAt } = await openProgram({ withClass: true });
  await press('Open Ana Alvarez');
  await press('Record the first one…');
  await press('Save the health flag');
  await isAt('What kind');
  await type('Allergy');
  await type('Critical', 'How urgent');
  await fill('What it is', 'Peanut allergy');
  await fill('What to do', 'EpiPen in the nurse’s office');
  await press('Save the health flag');
  await sees('Health flag saved.');

  await page.getByRole('tab', { name: 'Notes' }).press('Enter');
  const banner = page.getByRole('alert', { name: 'Health alert' });
  expect(await banner.innerText()).toBe('Peanut allergy — EpiPen in the nurse’s office');
  // A message from one tab is not shown on another.
  expect(await page.getByText('Health flag saved.').count()).toBe(0);
  await fill('New note', 'Read aloud for the first time.');
  await press('Add note');
  await press('Edit note…');
  await keys('End');
  await type(' Proudly.');
  await press('Save note');
  // Not the text in the field, which is there before it is saved.
  await page.locator('p', { hasText: 'Read aloud for the first time. Proudly.' }).waitFor();

  await press('Edit details…');
  await fill('Goes by', 'Annie');
  await press('Save changes');
  await sees('legal name Ana Alvarez · Room 12');
  await press('← Back to roster');
  await isAt('Open Annie Alvarez');
  expect(await page.locator('.person', { hasText: 'Annie' }).innerText()).toContain('health');
  // The program would ignore Enter so soon after the last one.
  await keys('Space');
  await isAt('← Back to roster');
  await press('Roster');
  await sees('4 students');
});

test('joins a child who was entered twice, and brings back one who had left', async () => {
  const { page, keys, press, fill, type, goTo, sees, isAt } = await openProgram({ withClass: true });
  await fill('First name', 'Anna');
  await fill('Last name', 'Alvarez');
  await keys('Enter');
  await sees('5 students');
  await press('Merge duplicates');
  await press('Keep Ana Alvarez');
  await press('Merge in Anna Alvarez');
  await goTo('Ana');
  await keys('ArrowDown');
  await sees('Duplicate entries in the homeroom record');
  await press('Merge these records');
  await sees('4 students');
  // The focus is now next to the removed row.
  await isAt('Ben Brooks');

  await press('Open Anna Alvarez');
  await press('Remove from the roster…');
  await sees('nothing is deleted');
  await type('moved to another school');
  await keys('Enter');
  await sees('3 students');
  await isAt('Ben Brooks');
  await sees(/^Removed .* from Room 12 — moved to another school\.$/);
  await press('Bring back Anna Alvarez…');
  await fill('Why are they coming back?', 'the move fell through');
  await keys('Enter');
  await sees('4 students');
  await expect.poll(() => page.getByText('Former students').filter({ visible: true }).count()).toBe(0);
});

/** Starts the program after first run, with a class if the test needs one. */
async function openProgram({ withClass = false } = {}) {
  const program = await startProgram();
  onTestFinished(async () => void (await program.quit()));
  await setUp(program);
  if (withClass) await addClass(program, ['Ana Alvarez', 'Ben Brooks', 'Chloe Chen', 'Dev Desai']);
  await program.page.reload();
  return teacherAt(program);
}
