/*
 * Opens each screen in the navigation with sample data and checks it for accessibility faults,
 * errors in the page and failures in the program's output.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { accessibilityFaults } from '../renderer/testing/accessibility';
import { type Program, startProgram } from './harness';

let program: Program;
const complaints: string[] = [];
beforeAll(async () => {
  program = await startProgram({ sample: 'looking' });
  program.page.on('pageerror', ({ message }) => complaints.push(message));
});
afterAll(() => program.quit());

test('every screen opens on a full class, in nobody’s way', async () => {
  const { page } = program;
  // Collected by the heading of the screen and compared after the loop, so one run reports the
  // faults of all screens and not just the first.
  const faults: Record<string, string[]> = {};
  for (const entry of await page.locator('nav .nav button').all()) {
    await entry.click();
    const screen = await page.getByRole('heading', { level: 1 }).innerText();
    const found = await accessibilityFaults(page);
    if (found.length > 0) faults[screen] = found;
  }
  expect(faults).toEqual({});
  expect(complaints).toEqual([]);
  expect(program.output()).not.toContain('failed');
});
