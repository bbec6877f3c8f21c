import { defineConfig } from 'vitest/config';

/** What is waited for in a real browser can take more than a second on a busy computer. */
const expect = { poll: { timeout: 15_000 } };

/** What test files share. */
const globalSetup = 'scripts/testing/run.mjs';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          globalSetup,
          include: ['{platform,main,bridge,renderer,shared,scripts,sample}/**/*.test.{ts,tsx}'],
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect,
        },
      },
      {
        // The running program, driven in a real browser.
        test: {
          name: 'program',
          globalSetup,
          setupFiles: 'e2e/setup.ts',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect,
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
