import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { addDays, todayIso } from '#shared/time';
import { startProgram } from './harness';
import { teacherAt } from './teacher';

/** One teacher's first hour, by keyboard: from an empty computer to a class that is restored on another one. */

const PASSPHRASE = 'copper lantern meadow violin';
// The office has listed one child twice by mistake: Jonah Holloway.
const CHILDREN =
  `Chidera Abara, Shandiin Begaye, Freja Bergström, Ximena Castellanos, Arif Chowdhury, Théo Delacroix,
  Ify Eze, Leila Farouk, Saron Gebremariam, Yusuf Haddad, Jonah Holloway, Jonah Holoway, Zosia Jankowska,
  Keola Kahananui, Seo-yun Kim, Benedita Lopes, Livia Marchetti, Thảo Nguyễn, Declan O’Rourke, Tóbi Oyèlárán,
  Anaya Patel, Jaylen Reyes, Inés Sandoval, Sōta Tamura, Amara Whitcomb, Defne Yıldız, Wren Zielinski, Ana Zhou`
    .split(',')
    .map((name) => name.trim());
const CATEGORIES = [
  ['Quizzes', '20'],
  ['Tests', '40'],
] as const;
const ASSIGNMENTS = [
  { name: 'Place value', category: 'Homework', points: '10', score: '8' },
  { name: 'Rounding', category: 'Homework', points: '10', score: '9' },
  { name: 'Bonus puzzle', category: 'Homework', points: '0', score: '1' },
  { name: 'Quiz 1', category: 'Quizzes', points: '20', score: '15' },
  { name: 'Unit 1 test', category: 'Tests', points: '50', score: '40' },
];
// Homework 18 of 20 counts 40 %, the quiz 15 of 20 counts 20 %, the test 40 of 50 counts 40 %.
const GRADE = '83.0';

/** Returns the keys that enter a date into a date field: month, day, year. */
const typedDate = (date: string) => date.replace(/(\d+)-(\d+)-(\d+)/, '$2$3$1');

async function openProgram() {
  const program = await startProgram();
  onTestFinished(async () => void (await program.quit()));
  const teacher = teacherAt(program);
  const scoresOf = (child: string) =>
    teacher.page.locator('tbody tr', { hasText: child }).locator('td').allInnerTexts();
  return { ...program, ...teacher, scoresOf };
}

test('a class goes from the first start into a gradebook, onto paper and onto another computer', async () => {
  const stick = mkdtempSync(join(tmpdir(), 'orvane-stick-'));
  onTestFinished(() => rmSync(stick, { recursive: true, force: true }));
  const first = await openProgram();
  const { choose, goTo, isAt, press, type, fill, keys, sees, scoresOf } = first;

  await isAt('Your name');
  await type('Ms. Adler');
  await fill('Recovery passphrase', PASSPHRASE);
  await fill('Type it again', PASSPHRASE);
  await keys('Enter');
  choose(join(stick, 'card.pdf'));
  await press('Save recovery card as a PDF…');
  await press('The PDF is off this computer, continue');

  await press('Not done · Add your school year');
  await isAt('Label');
  await type('2026–27');
  // The year begins today, so that today is always in its first grading period.
  await type(typedDate(todayIso()), 'First day');
  await type(typedDate(addDays(todayIso(), 290)), 'Last day');
  await keys('Enter');
  await isAt('Class name');
  await type('Room 14');
  await type('4', 'Grade level');
  await press('Add class');
  await sees('homeroom · numeric');
  await press('Roster');
  await press('Import a class list…');
  await isAt('One name per line');
  await fill('One name per line', CHILDREN.join('\n'));
  await press('Add 28 students');
  await sees('28 students');

  await press('Gradebook');
  await goTo('Scores');
  await keys('ArrowLeft');
  await press('Correct the All work category…');
  await fill('Name', 'Homework');
  await fill('Weight (%)', '40');
  await keys('Enter');
  for (const [category, weight] of CATEGORIES) {
    await fill('New category', category);
    await type(weight, 'Its weight (%)');
    await keys('Enter');
    await sees(`${weight}.00%`);
  }
  await goTo('Setup');
  await keys('ArrowRight');
  await press('Add the first assignment…');
  for (const { name, category, points, score } of ASSIGNMENTS) {
    await isAt('Name');
    await type(name);
    await type(category, 'Category');
    await fill('Points possible', points);
    await keys('Enter');
    await isAt('Score entry grid');
    await type(score);
    await keys('Enter ArrowUp Control+d Control+n');
  }
  await keys('Escape');

  // Deletes Jonah's test score, so only his misspelled duplicate has one. Marks it as missing by mistake, and undoes that.
  await keys(...Array(10).fill('ArrowDown'), 'Delete ArrowDown m');
  expect((await scoresOf('Jonah Holoway'))[4]).toBe('M');
  await keys('Control+z');
  expect(await scoresOf('Jonah Holoway')).toEqual(['8', '9', '1', '15', '40', `${GRADE}B`]);
  await press('Roster');
  await press('Merge duplicates');
  await press('Keep Jonah Holloway');
  await press('Merge in Jonah Holoway');
  await press('Merge these records');
  await sees('27 students');

  const detail = join(stick, 'detail.pdf');
  choose(detail);
  await press('Open Jonah Holloway');
  await press('Save the grade detail as a PDF…');
  await sees(/^Saved to/);
  const paper = execFileSync('pdftotext', ['-layout', detail, '-'], { encoding: 'utf8' });
  expect(paper).toMatch(new RegExp(`Math .*${GRADE} \\(B\\)`));
  expect(paper).toMatch(/Unit 1 test .* 40 \/ 50/);

  choose(stick);
  await press('Backups');
  await press('Choose folder…');
  await sees(stick);
  await press('Back up now');
  await sees(/^Backed up as/);
  expect(await first.quit()).toBe(0);

  const second = await openProgram();
  const archive = readdirSync(stick).find((name) => name.endsWith('.orvbak'));
  second.choose(join(stick, String(archive)));
  await second.press('Restore from a backup…');
  await second.isAt('Choose a backup file…');
  await second.keys('Space');
  await second.sees(String(archive));
  await second.fill('Recovery passphrase', PASSPHRASE);
  await second.keys('Enter');
  await second.press('Restore this backup');
  await second.sees('27 students');
  await second.press('Gradebook');
  await second.goTo('Score entry grid');
  expect(await second.scoresOf('Jonah Holloway')).toEqual(['8', '9', '1', '15', '40', `${GRADE}B`]);
});
