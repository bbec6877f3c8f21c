/*
 * Makes the same two report cards three times, for a folder, for a printer and as one PDF, and
 * reads the text back from the results. Both children are called Kai, so a mix-up by first name
 * would show. The comment is written for one child, and the other child's card has to stay without
 * it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { PageBridge } from '#shared/ipc/contract';
import { startProgram } from './harness';
import { installPrinter, textOf } from './printer';
import { addClass, ask, setUp, teacherAt } from './teacher';

/**
 * Gives the type of the bridge to the function below that runs inside the page. In the test's own
 * process this global does not exist.
 */
declare const pellwick: PageBridge;

/** Report cards for a whole class: into a folder, onto paper, and all in one PDF. */
test('each child’s comment is on that child’s report card and on no other', async () => {
  const printer = installPrinter();
  const program = await startProgram({ env: { PATH: printer.path } });
  onTestFinished(async () => {
    await program.quit();
    printer.remove();
  });
  await setUp(program);
  const { sectionId } = await addClass(program, ['Kai Berg', 'Kai Olsen']);
  await program.page.reload();
  const { press, type, sees } = teacherAt(program);
  await press('Documents');
  // The children are in the list once the button says how many there are.
  await sees('Make 2 documents');
  await type('Kai Olsen', 'Student');
  await type('Reads every day.', 'Report card comment');

  // The comment is saved when the focus leaves its field.
  const folder = join(program.home, 'report cards');
  program.choose(folder);
  await program.page.getByLabel('To a folder, one file per student').check();
  // A handle keeps the array itself in the page, where the listener goes on adding to it. A plain
  // evaluate would return a copy made before the first paper was begun.
  const begun = await program.page.evaluateHandle(() => {
    const papers: unknown[] = [];
    pellwick.on(pellwick.events.paperBegun, (paper) => papers.push(paper));
    return papers;
  });
  await press('Make 2 documents…');
  await sees('2 document(s) filed to each student’s own file, and saved to');
  expect(await begun.jsonValue()).toEqual([
    { templateId: 'report-card', child: 'Kai Berg', place: 1, of: 2 },
    { templateId: 'report-card', child: 'Kai Olsen', place: 2, of: 2 },
  ]);
  // Sorted, so that Berg comes before Olsen whatever order the folder is read in. The ten
  // characters at the end of a name are a date such as 2026-10-06.
  const files = readdirSync(folder).sort();
  expect(files).toEqual([
    expect.stringMatching(/^report-card-Kai-Berg-[\d-]{10}\.pdf$/),
    expect.stringMatching(/^report-card-Kai-Olsen-[\d-]{10}\.pdf$/),
  ]);
  const [berg = '', olsen = ''] = files.map((file) => textOf(readFileSync(join(folder, file))));
  expect(olsen).toMatch(/Kai Olsen.*Reads every day\./s);
  expect(berg).toContain('Kai Berg');
  expect(berg).not.toContain('Reads every day.');

  await program.page.getByLabel('To a printer, one per student — paper').check();
  await press('Make 2 documents…');
  await type('By the door', 'Which printer?');
  await press('Print them');
  await sees('and sent to the printer.');
  expect(textOf(printer.paper())).toContain('Kai Olsen');

  const set = join(program.home, 'set.pdf');
  program.choose(set);
  await program.page.getByLabel('One PDF for the whole class').check();
  await press('Make 2 documents…');
  await sees('2 reports in one PDF, saved to');
  // Each page ends with a form feed, so splitting two pages gives three pieces, and the last,
  // which is empty, is dropped.
  const pages = textOf(readFileSync(set)).split('\f').slice(0, -1);
  expect(pages.map((page) => /Kai \w+/.exec(page)?.[0])).toEqual(['Kai Berg', 'Kai Olsen']);
  const { students } = await ask(program, 'documents:batch-roster', { sectionId });
  const { attachments } = await ask(program, 'files:for-student', { studentId: students[0].studentId });
  // Three runs leave two files with the first child. The message of the single PDF, unlike that of
  // the folder, speaks of no filing.
  expect(attachments).toHaveLength(2);
});
