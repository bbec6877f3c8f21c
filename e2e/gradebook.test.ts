import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { GradeGridData } from '#shared/gradebook/replies';
import { type Program, startProgram } from './harness';
import { addClass, ask, setUp, teacherAt } from './teacher';

/** Types scores into the running program. Whatever happens, the screen has to show what is stored. */

const STUDENTS = ['Ana Alvarez', 'Ben Brooks', 'Chloe Chen', 'Dev Desai', 'Ella Evans', 'Finn Fischer'];
const ASSIGNMENTS = [
  ['Quiz 1', 2000],
  ['Homework', 1000],
  ['Bonus', 0],
] as const;

let home: string;
let place: { subjectId: string; gradingPeriodId: string };

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'orvane-teacher-'));
  const program = await startProgram({ home });
  await setUp(program);
  const { yearId, sectionId } = await addClass(program, STUDENTS);
  const { subjects } = await ask(program, 'subject:list', { sectionId });
  const { periods } = await ask(program, 'year:periods', { yearId });
  place = { subjectId: subjects[0].id, gradingPeriodId: periods[0].id };
  for (const [name, pointsPossible] of ASSIGNMENTS) {
    const assignedDate = '2026-09-10';
    await ask(program, 'grade:create-assignment', { ...place, yearId, name, assignedDate, pointsPossible });
  }
  await program.quit();
});
afterAll(() => rmSync(home, { recursive: true, force: true }));

test('a column of scores and statuses goes in by keyboard alone, and comes out again', async () => {
  const { keys, shows, agreesWithMain } = await openGradebook(await startProgram({ from: home }));
  await keys('1 8 . 5 Enter', 'm', 'x', 'n', '2 0 Enter', '7 Enter');
  await shows(0, ['18.5', 'M', 'Ex', '—', '20', '7']);
  await keys('l', 'Tab', '9 Tab', '2 Enter');
  await shows(0, ['18.5', 'M', 'Ex', '—', '20', '7•']);
  await shows(1, ['', '', '', '', '', '9']);
  await agreesWithMain();

  await keys('ArrowLeft', 'Control+d', 'ArrowUp', 'Control+Shift+D');
  await shows(1, ['', '', '', '', '', '']);
  await keys('Control+z');
  await shows(1, ['', '', '', '', '', '9']);
  await keys(...Array(12).fill('Control+z'));
  await shows(0, ['', '', '', '', '', '']);
  await agreesWithMain();
});

test('a score counts as typed while the grid is read again and while a backup is made', async () => {
  const program = await startProgram({ from: home });
  const { page, keys, agreesWithMain } = await openGradebook(program);
  await ask(program, 'settings:write', {
    key: 'backup.folder',
    value: mkdtempSync(join(program.home, 'backups-')),
  });

  for (let round = 1; round <= 6; round += 1) {
    const backup = round % 2 ? ask(program, 'backup:now') : undefined;
    await keys('Control+e');
    await page.getByLabel('Name').fill(`Quiz, round ${round}`);
    await page.keyboard.press('Enter');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    // These keys are pressed while the grid still loads the renamed assignment.
    await keys(`${round} Enter`, 'm', 'ArrowUp', 'ArrowUp', 'l');
    expect(await page.locator('tbody tr').nth(0).locator('td').nth(0).innerText()).toBe(String(round));
    await backup;
    await agreesWithMain();
  }
});

test('a score is there after the program was killed right behind the key', async () => {
  const lasting = mkdtempSync(join(tmpdir(), 'orvane-killed-'));
  onTestFinished(() => rmSync(lasting, { recursive: true, force: true }));
  const program = await startProgram({ from: home, home: lasting });
  const { keys } = await openGradebook(program);
  await keys('1 7 Enter');
  // Main answers calls in order. So the score is stored after this call, unless the page has kept it back to send it later.
  await program.call('app:status');
  process.kill(program.pid, 'SIGKILL');
  await program.quit();

  const again = await startProgram({ home: lasting });
  const { shows, keys: typeAgain } = await openGradebook(again);
  await shows(0, ['17', '', '', '', '', '']);
  // The teacher closes the window while she is typing the next score.
  await typeAgain('ArrowDown', '1 4');
  await again.page.close();
  await again.quit();
  const third = await startProgram({ home: lasting });
  await (await openGradebook(third)).shows(0, ['17', '14', '', '', '', '']);
});

async function openGradebook(program: Program) {
  onTestFinished(async () => {
    await program.quit();
  });
  const teacher = teacherAt(program);
  const { page } = teacher;
  await teacher.press('Gradebook');
  await page.getByLabel('Grading period').selectOption(place.gradingPeriodId);
  await teacher.goTo('Score entry grid');

  const column = (index: number) =>
    page.locator('tbody tr').evaluateAll(
      (rows, at) =>
        rows.map((row) => {
          const cell = row.querySelectorAll('td')[at];
          return `${cell?.textContent}${cell?.classList.contains('late') ? '•' : ''}`;
        }),
      index,
    );

  return {
    ...teacher,
    shows: (index: number, cells: string[]) => expect.poll(() => column(index)).toEqual(cells),

    /** Compares all cells, grades and averages on the screen with what main computes from the stored scores. */
    async agreesWithMain() {
      const main: GradeGridData = await ask(program, 'grade:grid', place);
      const stored = main.assignments.map(({ id }) =>
        main.students.map((student) => {
          const cell = main.cells.find(
            ({ assignmentId, studentId }) => assignmentId === id && studentId === student.id,
          );
          const status = cell?.status && { missing: 'M', excused: 'Ex', 'not-assessed': '—' }[cell.status];
          const points = cell?.earned === null || !cell ? '' : String(cell.earned / 100);
          return `${status ?? points}${cell?.late ? '•' : ''}`;
        }),
      );
      for (const [index, cells] of stored.entries()) expect(await column(index)).toEqual(cells);
      expect(await column(main.assignments.length)).toEqual(
        main.studentGrades.map(({ rendered }) =>
          rendered.blank ? '—' : `${rendered.percentText}${rendered.label}`,
        ),
      );
      const averages = await page.locator('tfoot td').allInnerTexts();
      expect(averages.slice(0, -1)).toEqual(
        main.assignmentStats.map(({ averagePercent: average }) =>
          average === null ? '—' : `${Math.round(average / 100)}%`,
        ),
      );
    },
  };
}
