import { expect } from 'vitest';
import type { Program } from './harness';

/** What a channel answers. A refusal fails the test with its sentence. */
// biome-ignore lint/suspicious/noExplicitAny: each channel answers its own.
export async function ask<T = any>(program: Program, channel: string, payload?: unknown): Promise<T> {
  const reply = await program.call(channel, payload);
  if (!reply.ok) throw new Error(`${channel}: ${reply.error}`);
  return reply.data as T;
}

/** Everything before the first working day, without its screens. */
export async function setUp(program: Program, students: string[]) {
  await ask(program, 'firstrun:create', { passphrase: 'a window seat by the radiator' });
  await ask(program, 'firstrun:acknowledge-card', { acknowledged: true, withoutPrinting: true });
  const year = { label: '2026–27', startDate: '2026-08-24', endDate: '2027-06-11' };
  const { id: yearId } = await ask(program, 'year:create', year);
  const room = { yearId, name: 'Room 12', gradeLevel: '4', isHomeroom: true };
  const { id: sectionId } = await ask(program, 'section:create', room);
  for (const name of students) {
    const [first_name, last_name] = name.split(' ');
    await ask(program, 'student:create', { first_name, last_name, yearId, sectionId });
  }
  await program.page.reload();
  return { yearId, sectionId };
}

/** A teacher at her keyboard: no mouse, and no other way round than Tab. */
export function teacherAt({ page }: Program) {
  page.setDefaultTimeout(15_000);

  const focusedName = () =>
    page.evaluate(() => {
      const focused = document.activeElement as HTMLInputElement | null;
      const label = focused?.labels?.[0]?.textContent;
      return (focused?.getAttribute('aria-label') ?? label ?? focused?.textContent ?? '').trim();
    });
  const named = (name: string) =>
    page
      .getByRole('button', { name, exact: true })
      .or(page.getByLabel(name, { exact: true }))
      .or(page.getByRole('tab', { name, exact: true }));

  /** Tab by Tab to the next control of this name. */
  const goTo = async (name: string) => {
    await named(name).first().waitFor();
    for (let step = 0; step < 200; step += 1) {
      await page.keyboard.press('Tab');
      if ((await focusedName()) === name) return;
    }
    throw new Error(`No Tab leads to “${name}”.`);
  };

  return {
    page,
    goTo,
    /** The focus is where she goes on. */
    isAt: (name: string) => expect.poll(focusedName, { timeout: 15_000 }).toBe(name),
    press: async (name: string) => {
      await goTo(name);
      await page.keyboard.press('Enter');
    },
    /** Puts a text into a field as one paste, in the place of what is there. */
    fill: async (name: string, text: string) => {
      await goTo(name);
      await page.keyboard.press('Control+A');
      await page.keyboard.insertText(text);
    },
    /** Key after key where the focus is. */
    type: (text: string) => page.keyboard.type(text),
    /** Named keys, one after the other, as fast as they go. */
    keys: async (...keys: string[]) => {
      for (const key of keys.join(' ').split(' ')) await page.keyboard.press(key);
    },
    sees: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().waitFor(),
  };
}
