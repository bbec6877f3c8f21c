import { expect, onTestFinished, test } from 'vitest';
import { type Program, startProgram } from './harness';

/** A teacher's first days with her class list. She uses the keyboard only. */

test('sets up her year and her class, and pastes the list from the office', async () => {
  const { goTo, press, fill, type, sees, isAt } = await openProgram();
  await press('Not done · Add your school year');
  await isAt('Label');
  await type('2026–27');
  await type('08242026', 'First day');
  await type('06112027', 'Last day');
  await press('Add school year');
  await sees('Grading periods in 2026–27');
  await press('Remove period…');
  await press('Remove Q1');
  await sees('Part of this year has no grading period.');
  // The row went, and she goes on beside it.
  await isAt('Correct this period…');

  await fill('Class name', 'Room 12');
  await type('4', 'Grade level');
  await press('Add class');
  await sees('homeroom · numeric');

  await press('Roster');
  await press('Import a list…');
  await isAt('One name per line');
  await goTo('Paste a list');
  await type('ArrowRight');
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
  const { page, press, fill, type, sees, isAt } = await openProgram({ withClass: true });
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
  await fill('New note', 'Read aloud for the first time.');
  await press('Add note');
  await press('Edit note…');
  await type('End');
  await type(' Proudly.');
  await press('Save note');
  await sees('Read aloud for the first time. Proudly.');

  await press('Edit details…');
  await fill('Goes by', 'Annie');
  await press('Save changes');
  await sees('legal name Ana Alvarez · Room 12');
  await press('← Back to roster');
  await isAt('Open Annie Alvarez');
  expect(await page.locator('.person', { hasText: 'Annie' }).innerText()).toContain('health');
});

test('joins a child who was entered twice, and brings back one who had left', async () => {
  const { page, press, fill, type, goTo, sees } = await openProgram({ withClass: true });
  await fill('First name', 'Anna');
  await fill('Last name', 'Alvarez');
  await type('Enter');
  await sees('5 students');
  await press('Merge duplicates');
  await press('Keep Ana Alvarez');
  await press('Merge in Anna Alvarez');
  await goTo('Ana');
  await type('ArrowDown');
  await press('Merge these records');
  await sees('4 students');

  await press('Open Anna Alvarez');
  await press('Remove from the roster…');
  await sees('nothing is deleted');
  await type('moved to another school');
  await type('Enter');
  await sees('3 students');
  await sees(/^Removed .* from Room 12 — moved to another school\.$/);
  await press('Bring back Anna Alvarez…');
  await fill('Why are they coming back?', 'the move fell through');
  await type('Enter');
  await sees('4 students');
  expect(await page.getByText('Former students').count()).toBe(0);
});

/** The program as it is after first run, with a class of four if the test needs one. */
async function openProgram({ withClass = false } = {}) {
  const program = await startProgram();
  onTestFinished(async () => void (await program.quit()));
  const { page, call } = program;
  page.setDefaultTimeout(5000);
  await call('firstrun:create', { passphrase: 'a window seat by the radiator' });
  await call('firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
  if (withClass) await addClass(program);
  await page.reload();

  const focusedName = () =>
    page.evaluate(() => {
      const focused = document.activeElement as HTMLInputElement | null;
      const label = focused?.labels?.[0]?.textContent;
      return (focused?.getAttribute('aria-label') ?? label ?? focused?.textContent ?? '').trim();
    });
  /** Tab by Tab to the next control of this name, as anybody without a mouse has to go. */
  const goTo = async (name: string) => {
    for (let step = 0; step < 150; step += 1) {
      await page.keyboard.press('Tab');
      if ((await focusedName()) === name) return;
    }
    throw new Error(`No Tab leads to “${name}”.`);
  };
  /** A named key, or text. */
  const type = async (keys: string, field?: string) => {
    if (field) await goTo(field);
    await (/^(Enter|End|Arrow\w+)$/.test(keys) ? page.keyboard.press(keys) : page.keyboard.type(keys));
  };
  return {
    page,
    /** The focus is where she goes on. */
    isAt: (name: string) => expect.poll(focusedName).toBe(name),
    goTo,
    type,
    press: async (name: string) => {
      await page.getByRole('button', { name, exact: true }).first().waitFor();
      await goTo(name);
      await type('Enter');
    },
    fill: async (name: string, text: string) => {
      await goTo(name);
      await page.keyboard.press('Control+A');
      await page.keyboard.insertText(text);
    },
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
  };
}

async function addClass({ call }: Program) {
  const add = async (channel: string, row: object) => {
    const reply = await call(channel, row);
    if (!reply.ok) throw new Error(reply.error);
    return (reply.data as { id: string }).id;
  };
  const yearId = await add('year:create', {
    label: '2026–27',
    startDate: '2026-08-24',
    endDate: '2027-06-11',
  });
  const sectionId = await add('section:create', {
    yearId,
    name: 'Room 12',
    gradeLevel: '4',
    isHomeroom: true,
  });
  for (const name of ['Ana Alvarez', 'Ben Brooks', 'Chloe Chen', 'Dev Desai']) {
    const [first_name, last_name] = name.split(' ');
    await add('student:create', { first_name, last_name, yearId, sectionId });
  }
}
