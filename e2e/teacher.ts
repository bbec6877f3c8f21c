import { expect } from 'vitest';
import { PATIENCE_MS } from '../scripts/testing/patience';
import type { Program } from './harness';

/** What a channel answers. A refusal fails the test with its sentence. */
// biome-ignore lint/suspicious/noExplicitAny: each channel answers its own.
export async function ask<T = any>(program: Program, channel: string, payload?: unknown): Promise<T> {
  const reply = await program.call(channel, payload);
  if (!reply.ok) throw new Error(`${channel}: ${reply.error}`);
  return reply.data as T;
}

/** First run, without its screens. */
export async function setUp(program: Program): Promise<void> {
  await ask(program, 'firstrun:create', { passphrase: 'a window seat by the radiator' });
  await ask(program, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
}

/** A year with one homeroom class of these children. */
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

/** A teacher at her keyboard. She has no mouse, and Tab is her only way round. */
export function teacherAt({ page }: Program) {
  page.setDefaultTimeout(PATIENCE_MS);

  const focused = () =>
    page.evaluate(() => {
      const element = document.activeElement as HTMLInputElement | null;
      const label = element?.labels?.[0]?.textContent;
      return {
        name: (element?.getAttribute('aria-label') ?? label ?? element?.textContent ?? '').trim(),
        // Where Tab goes from cell to cell, the grid says what leads out.
        next: element?.getAttribute('aria-description') === 'F6 leaves the grid.' ? 'F6' : 'Tab',
      };
    });
  const control = (name: string) =>
    page
      .getByLabel(name, { exact: true })
      .or(page.getByRole('button', { name, exact: true }))
      .or(page.getByRole('tab', { name, exact: true }));

  /** To the next control of this name. */
  async function goTo(name: string) {
    await control(name).first().waitFor();
    for (let step = 0; step < 200; step += 1) {
      const at = await focused();
      if (at.name === name) return;
      await page.keyboard.press(at.next);
    }
    throw new Error(`No key leads to “${name}”.`);
  }
  /** Named keys with blanks between them, as fast as they go. */
  async function keys(...pressed: string[]) {
    for (const key of pressed.join(' ').split(' ')) await page.keyboard.press(key);
  }

  return {
    page,
    goTo,
    keys,
    /** The focus is where she goes on. */
    isAt: (name: string | RegExp) =>
      expect
        .poll(async () => (await focused()).name)
        .toEqual(name instanceof RegExp ? expect.stringMatching(name) : name),
    async press(name: string) {
      await goTo(name);
      await keys('Enter');
    },
    /** Letter by letter, where the focus is or in a field. */
    async type(text: string, field?: string) {
      if (field) await goTo(field);
      await page.keyboard.type(text);
    },
    /** Puts a text in the place of what stands in a field, as one paste. */
    async fill(field: string, text: string) {
      await goTo(field);
      await keys('Control+A');
      await page.keyboard.insertText(text);
    },
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
  };
}
