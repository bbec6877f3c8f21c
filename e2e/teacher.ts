import { expect } from 'vitest';
import { PATIENCE_MS } from '../scripts/testing/patience';
import type { Program } from './harness';

/** Returns the answer of a channel. If the call is refused, the test fails with the program's message. */
// biome-ignore lint/suspicious/noExplicitAny: each channel answers its own.
export async function ask<T = any>(program: Program, channel: string, payload?: unknown): Promise<T> {
  const reply = await program.call(channel, payload);
  if (!reply.ok) throw new Error(`${channel}: ${reply.error}`);
  return reply.data as T;
}

/** Completes the first run by calls to main, not on its screens. */
export async function setUp(program: Program): Promise<void> {
  await ask(program, 'firstrun:create', { passphrase: 'a window seat by the radiator' });
  await ask(program, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
}

/** Adds a school year with one homeroom class of these children. */
export async function addClass(program: Program, children: readonly string[]) {
  const dates = { startDate: '2026-08-24', endDate: '2027-06-11' };
  const { id: yearId } = await ask(program, 'year:create', { label: '2026–27', ...dates });
  const room = { yearId, name: 'Room 12', gradeLevel: '4', isHomeroom: true };
  const { id: sectionId } = await ask(program, 'section:create', room);
  for (const child of children) {
    const [first_name, last_name] = child.split(' ');
    await ask(program, 'student:create', {
      first_name,
      last_name,
      yearId,
      sectionId,
      joinDate: dates.startDate,
    });
  }
  return { yearId, sectionId };
}

/** Returns what a teacher can do by keyboard alone. She moves from control to control with Tab. */
export function teacherAt({ page }: Program) {
  page.setDefaultTimeout(PATIENCE_MS);

  const focused = () =>
    page.evaluate(() => {
      const element = document.activeElement as HTMLInputElement | null;
      const label = element?.labels?.[0]?.textContent;
      return {
        name: (element?.getAttribute('aria-label') ?? label ?? element?.textContent ?? '').trim(),
        // In a grid where Tab moves from cell to cell, the description says which key leads out.
        next: element?.getAttribute('aria-description') === 'F6 leaves the grid.' ? 'F6' : 'Tab',
      };
    });
  const control = (name: string) =>
    page
      .getByLabel(name, { exact: true })
      .or(page.getByRole('button', { name, exact: true }))
      .or(page.getByRole('tab', { name, exact: true }));

  /** Moves the focus to the next control with this name. */
  async function goTo(name: string) {
    await control(name).first().waitFor();
    for (let step = 0; step < 200; step += 1) {
      const at = await focused();
      if (at.name === name) return;
      await page.keyboard.press(at.next);
    }
    throw new Error(`No key leads to “${name}”.`);
  }
  /** Presses keys as fast as possible. One text can name several, with spaces between them. */
  async function keys(...pressed: string[]) {
    for (const key of pressed.join(' ').split(' ')) await page.keyboard.press(key);
  }

  return {
    page,
    goTo,
    keys,
    /** Waits until the focus is on the control with this name. */
    isAt: (name: string | RegExp) =>
      expect
        .poll(async () => (await focused()).name)
        .toEqual(name instanceof RegExp ? expect.stringMatching(name) : name),
    async press(name: string) {
      await goTo(name);
      await keys('Enter');
    },
    /** Types a text letter by letter, into the field or, if absent, where the focus is. */
    async type(text: string, field?: string) {
      if (field) await goTo(field);
      await page.keyboard.type(text);
    },
    /** Replaces the text of a field, as one paste. */
    async fill(field: string, text: string) {
      await goTo(field);
      await keys('Control+A');
      await page.keyboard.insertText(text);
    },
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
  };
}
