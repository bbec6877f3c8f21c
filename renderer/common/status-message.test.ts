import { afterAll, expect, test } from 'vitest';
import { nowIn, openSample } from '../../sample';
import { closeBrowser } from '../testing/page';
import { late } from '../testing/program';
import { openAt } from '../testing/screen';

const { db, close } = openSample();
afterAll(async () => {
  await closeBrowser();
  close();
});

async function openProgram(screen: string | RegExp) {
  const opened = await openAt(screen, db, { now: nowIn() });
  const answer = opened.page.locator('.answer > *').filter({ visible: true });
  return {
    ...opened,
    /** Returns the first of several similar buttons, such as one in each row. */
    first: (name: RegExp) => opened.button(name).first(),
    told: () => answer.allInnerTexts(),
    pressOnIt: () => answer.click(),
  };
}
type Opened = Awaited<ReturnType<typeof openProgram>>;

interface Case {
  screen: string | RegExp;
  /** The beginning of the message. */
  done: string;
  does: (on: Opened) => Promise<unknown>;
  next: (on: Opened) => Promise<unknown>;
}

test.each<Case>([
  {
    screen: 'Roster',
    done: 'Saved.',
    does: async ({ first, openTab, press, field }) => {
      await first(/^Open /).click();
      await openTab('Notes');
      await press('Edit details…');
      await field('Said').fill('AH-na');
      await press('Save changes');
    },
    next: async ({ page, field }) => {
      await field('New note').click();
      await page.keyboard.type('R');
    },
  },
  {
    screen: 'Roster',
    done: 'Recorded.',
    does: async ({ first, openTab, press, field }) => {
      await first(/^Open /).click();
      await openTab('Family');
      await first(/^Authorise /).click();
      await field('From which day does this apply?').fill('2026-10-14');
      await press('Record that they may collect');
    },
    next: async ({ field }) => {
      const direction = field('Direction');
      const before = await direction.inputValue();
      // Unlike `selectOption`, a key leaves React time to render between the events of one choice.
      await direction.press('ArrowDown');
      expect(await direction.inputValue()).not.toBe(before);
    },
  },
  {
    screen: 'Insights',
    done: 'Snoozed until ',
    does: ({ first }) => first(/^Snooze /).click(),
    next: ({ first }) => first(/^Log note/).click(),
  },
  {
    screen: /^Forms/,
    done: 'Everyone still outstanding ',
    does: async ({ first, press }) => {
      await first(/^Open /).click();
      await press('Mark all returned');
    },
    next: ({ first }) => first(/returned$/).press('e'),
  },
  {
    screen: 'Conferences',
    done: 'Held, and filed ',
    does: async ({ first, press }) => {
      await first(/^Open /).click();
      await press('Held');
    },
    next: ({ button }) => button('Held').click(),
  },
  {
    screen: /^Admin/,
    done: 'Voided.',
    does: async ({ first, openTab }) => {
      await openTab('Money');
      await first(/^Ledger for /).click();
      await first(/^Void /).click();
    },
    next: ({ pressOnIt }) => pressOnIt(),
  },
])('$done goes with the next thing that she does', async ({ screen, done, does, next }) => {
  const on = await openProgram(screen);
  await does(on);
  await expect.poll(on.told).toEqual([expect.stringContaining(done)]);
  // The message comes before the screen is loaded again. That can remove the row in which `next` is about to press a button.
  await on.settled();
  // These keys only move the focus or scroll, so the message stays.
  await on.keys('Tab', 'Shift+Tab', 'PageDown');
  expect(await on.told()).toHaveLength(1);
  await next(on);
  await expect.poll(on.told).toEqual([]);
});

test('what became of a paper stays, and a confirmation that comes late is seen', async () => {
  const on = await openProgram(/^Forms/);
  const { page, answers, first, press, told } = on;
  answers['forms:batch-reminders'] = () => ({ delivered: true, savedTo: '/home/ana/slips.pdf' });
  await on
    .button(/^Open /)
    .last()
    .click();
  await press('Save the reminder slips as a PDF…');
  const saved = ['Reminder slips saved as one document to /home/ana/slips.pdf.'];
  await expect.poll(told).toEqual(saved);
  await first(/outstanding$/).press('e');
  expect(await told()).toEqual(saved);
  // The message can cover the button that the teacher wants to press, so a press on it removes it.
  await on.pressOnIt();
  await expect.poll(told).toEqual([]);

  const marking = late(answers, 'forms:mark-all-returned');
  await press('Mark all returned');
  await expect.poll(marking.count).toBe(1);
  // The teacher is already pressing the next button when the answer arrives.
  await first(/outstanding$/).hover();
  await page.mouse.down();
  marking.letGo();
  const marked = ['Everyone still outstanding is marked returned.'];
  await expect.poll(told).toEqual(marked);
  await page.mouse.up();
  expect(await told()).toEqual(marked);
  await first(/returned$/).click();
  await expect.poll(told).toEqual([]);
});
