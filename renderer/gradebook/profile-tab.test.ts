import { afterAll, expect, test } from 'vitest';
import { createSection, listSubjects } from '../../main/db/year';
import {
  createCategory,
  ensureSubjectConfig,
  listCategories,
  updateCategory,
} from '../../main/gradebook/store';
import { testGradebook } from '../../main/gradebook/testing';
import { enrollStudent } from '../../main/roster/enrollment';
import { closeBrowser } from '../testing/page';
import { openAt } from '../testing/screen';

afterAll(closeBrowser);

test('shows how a child does in every subject, and one subject in full', async () => {
  const { db, yearId, subjectId, studentIds, assign, score, addPeriod } = testGradebook();
  const [homework] = listCategories(db, subjectId);
  updateCategory(db, homework?.id ?? '', { dropLowest: 1 });
  createCategory(db, subjectId, { name: 'Tests', weight: 5000 });
  const summer = addPeriod('Summer', '2026-08-01', '2026-08-31');
  score(assign('Reading', 10, { gradingPeriodId: summer }), 8);
  score(assign('Quiz', 10), 9.5);
  score(assign('Log', 10), 'missing');
  score(assign('Bonus', 0), 0.25);
  assign('Essay', 10);
  db.prepare('UPDATE score SET late = 1 WHERE earned = 950').run();
  const reading = createSection(db, { yearId, name: 'Reading group', gradeLevel: '4' });
  enrollStudent(db, { studentId: studentIds[0], sectionId: reading.id, yearId, joinDate: '2026-09-01' });
  for (const { id } of listSubjects(db, reading.id)) ensureSubjectConfig(db, id);

  addPeriod('Q2', '2026-11-15', '2027-01-31');
  // On this day, Q1 is the latest period that has begun, so the profile shows its grades.
  const { page, press, openTab } = await openAt('Roster', db, { now: '2026-10-05T10:00:00' });
  const read = async (lines: string) => {
    const texts = await page.locator(lines).allInnerTexts();
    return texts.map((text) => text.replaceAll('\n', ' '));
  };
  await press('Open Ana Alvarez');
  await openTab('Academics');
  await press(/^Math/);
  expect(await read('.subject-line')).toEqual([
    'Math · Room 12 97.5 A ▲ Previous period: 80.0',
    'Reading group · Reading group no grade yet',
  ]);
  expect(await read('.subject-detail li')).toEqual([
    'Year to date 88.8 B',
    'By period Summer 80.0 · Q1 97.5 · Q2 —',
    'All work · 1 dropped 97.5 · counts 100.0%',
    'Tests no scores',
    'Quiz · due 2026-09-10 late 9.50 / 10',
    'Log · due 2026-09-10 missing',
    'Bonus · due 2026-09-10 0.25 / extra',
    'Essay · due 2026-09-10 —',
  ]);

  await page.getByRole('tabpanel').getByLabel('Class').selectOption('Reading group');
  await expect.poll(() => read('.subject-line')).toHaveLength(1);
  await openTab('Notes');
  await openTab('Academics');
  await expect.poll(() => read('.subject-line')).toHaveLength(2);
  expect(await read('.subject-detail')).toEqual([]);
});
