/*
 * Follows papers that leave the teacher's hands, from the first print, through a change to the
 * data behind them, to the warning that they are out of date. Each test gets its own program,
 * printer and class of two from openProgram, which adds helpers for printing and saving to the
 * teacher's general actions. The printing helpers wait for the program's message before they
 * return the text of the paper. The order matters: a paper has to be printed before a change can
 * make it out of date.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './harness';
import { installPrinter, printByTheDoor, textOf } from './printer';
import { addClass, ask, setUp, teacherAt } from './teacher';

/** Some papers stay with other people. When one is out of date, the program has to tell the teacher. */

async function openProgram() {
  // The printer comes first, because its path becomes the PATH that the program is started with.
  const printer = installPrinter();
  const program = await startProgram({ env: { PATH: printer.path } });
  // Registered before the set-up, so that a failure there still ends the program. The program
  // quits before its printer is removed.
  onTestFinished(async () => {
    await program.quit();
    printer.remove();
  });
  await setUp(program);
  const { sectionId } = await addClass(program, ['Ana Alvarez', 'Ben Brooks']);
  // Loads the page again, so that it starts with the class that has just been added.
  await program.page.reload();
  const teacher = teacherAt(program);
  return {
    ...teacher,
    // Takes the whole text of the button, because the first sheet and a fresh one are printed from
    // buttons with different words. Both end with the same message.
    async printForOffice(button: string) {
      await printByTheDoor(program, () => teacher.press(button));
      await teacher.sees('The office’s emergency sheet is current');
      return textOf(printer.paper());
    },
    /** Leaves only these pages in the packet, because each page takes a second to make. */
    keepInPacket: async (...kept: string[]) => {
      // Gives a value to each page that the program lists, so the result does not depend on the
      // earlier choices. With 'sub-packet-cover' and 'sub-packet-plan' kept, those two are sent as
      // included and the rest as not included. A name that is not in the list has no effect.
      const { preferences } = await ask(program, 'sub:packet-preferences', { sectionId });
      for (const page of Object.keys(preferences))
        await ask(program, 'sub:set-packet-preference', { sectionId, page, included: kept.includes(page) });
    },
    async printKit() {
      await printByTheDoor(program, () => teacher.press('Print the emergency kit to a printer…'));
      await teacher.sees('Emergency kit sent to the printer at');
      return textOf(printer.paper());
    },
    /** Returns the text of the paper. */
    async print(what: string) {
      // The message at the end names no paper, so it could be left from an earlier print. Waiting
      // for the enabled button of this paper ties the wait to this print.
      await printByTheDoor(program, () => teacher.press(`Print ${what} to a printer…`));
      await program.page.locator('.btn.exit:enabled', { hasText: `Print ${what}` }).waitFor();
      await teacher.sees('Sent to the printer you chose.');
      return textOf(printer.paper());
    },
    // The place for the file is chosen before the button is pressed, so the answer is ready when
    // the program asks for it.
    async save(what: string) {
      program.choose(join(program.home, 'copy.pdf'));
      await teacher.press(`Save ${what} as a PDF…`);
      await teacher.sees('Saved to');
      // Answered after the page's own question whether the paper is out of date now.
      await ask(program, 'app:status');
    },
    openTab: (name: string) => program.page.getByRole('tab', { name }).press('Enter'),
    // Reads what is visible at this moment and does not wait, so the tests poll it until the page
    // has caught up.
    warnings: () => program.page.getByText('is out of date').filter({ visible: true }).allInnerTexts(),
  };
}

// A PDF is not the card in the binder: saving one must leave the warning, and printing must remove
// it.
test('a support card is out of date from the next change until it is on paper again', async () => {
  const { keys, press, type, sees, openTab, print, save, warnings } = await openProgram();
  await press('Open Ana Alvarez');
  await openTab('Support');
  await type('IEP', 'Kind');
  await type('Ms. Ortiz', 'Case manager');
  await keys('Enter');
  await sees('case manager Ms. Ortiz');
  expect(await print('the support card')).toMatch(/Ana Alvarez.*Ms\. Ortiz/s);

  // Adds an accommodation after the card was printed. This is the change that the warning has to
  // name.
  await type('testing', 'Category');
  await type('Questions read aloud', 'Detail');
  await keys('Enter');
  const warning = 'The support card in the binder is out of date: accommodations changed';
  await sees(warning);
  await save('the support card');
  await openTab('Notes');
  await openTab('Support');
  await sees(warning);

  // The new paper has to contain the change itself. A warning that merely went away would not
  // prove that.
  expect(await print('the support card')).toContain('Questions read aloud');
  await expect.poll(warnings).toEqual([]);
});

// The teacher's and the substitute's page come from the same data, but each has its own state:
// printing one again must not clear the warning of the other.
test('each page of pull-outs that was printed is out of date by itself', async () => {
  const { page, keys, press, type, sees, openTab, print, warnings } = await openProgram();
  await press('Pull-outs');
  // Typed as month, day and year: 6 October 2026, a Tuesday. The "Tue" in the schedule and the
  // "Cancel 2026-10-06" button below depend on this date.
  await type('10062026', 'Date');
  await openTab('Schedules');
  await type('One', 'Who it is for');
  // Typing chooses nobody before the children are in the list.
  await page.locator('option', { hasText: 'Ben' }).waitFor({ state: 'attached' });
  await type('Ben', 'Student');
  await type('speech', 'Service');
  await type('Room 4', 'Room');
  await keys('Enter');
  await sees('10:00–10:30 · Tue · Room 4');

  await openTab('This week');
  expect(await print('today’s pull-outs (teacher)')).toMatch(/Ben.*Speech/s);
  // The substitute learns who leaves and for which room, but not for which service. The check
  // ignores case, because the service is typed as "speech" and printed as "Speech".
  const forSubstitute = await print('today’s pull-outs (substitute)');
  expect(forSubstitute).toMatch(/Ben.*Room 4/s);
  expect(forSubstitute).not.toMatch(/speech/i);

  await openTab('Schedules');
  await press('Cancel 2026-10-06');
  await sees('undo');
  await openTab('This week');
  // One cancellation makes both printed pages out of date. Printing the substitute's page again
  // leaves one warning, for the teacher's.
  await expect.poll(warnings).toHaveLength(2);
  expect(await print('today’s pull-outs (substitute)')).toContain('Nobody leaves the room today.');
  await expect
    .poll(warnings)
    .toEqual(['The pull-out schedule you printed is out of date: cancellations changed.']);
});

test('the office is told who must not collect a child by a fresh sheet, and she that it needs one', async () => {
  const { keys, press, type, sees, openTab, printForOffice } = await openProgram();
  await press('Open Ana Alvarez');
  await openTab('Family');
  await type('Dale Pruitt', 'Add an adult');
  await type('Other', 'Kind');
  await keys('Enter');
  await sees('other adult');
  // Adding an adult does not by itself allow him to collect the child, so the first sheet still
  // names nobody.
  expect(await printForOffice('Print it for the office…')).toContain('Nobody currently authorised.');

  await press('Do not release to Dale Pruitt…');
  // 6 January 2020, a day in the past, so the rule applies already when the fresh sheet is
  // printed.
  await type('01062020', 'From which day does this apply?');
  await keys('Enter');
  await sees('The copy in the office is out of date: pickup authorization changed');
  const sheet = await printForOffice('Print a fresh emergency sheet for the office…');
  expect(sheet).toMatch(/DO NOT RELEASE TO\s+Dale Pruitt/);
});

test('a substitute’s packet and the emergency kit hold until something on them changes', async () => {
  const { keys, goTo, press, type, sees, keepInPacket, printKit } = await openProgram();
  // Two pages are kept, which is why the message below has to say "2 pages".
  await keepInPacket('sub-packet-cover', 'sub-packet-plan');
  await press('Sub folder');
  await sees('there is nothing on the shelf');
  await goTo('Also make a fresh emergency sheet for the office');
  await keys('Space');
  await press('Print sub packet to a printer…');
  await type('By the door', 'Which printer?');
  await press('Print the packet');
  await sees('sent to the printer: 2 pages.');
  // The number expected is that of the two children from openProgram.
  expect(await printKit()).toMatch(/2 expected.*Ana Alvarez.*Ben Brooks/s);
  await sees('are both current');

  // Tab takes the focus out of the field, which ends the edit before the warning is looked for.
  await type('Math, page 46', 'Plan for the day');
  await keys('Tab');
  await sees('The sub packet in the folder is out of date: procedures and the plan changed today.');
});
