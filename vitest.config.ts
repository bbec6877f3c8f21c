import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{platform,main,bridge,renderer,shared,scripts}/**/*.test.{ts,tsx}'],
    testTimeout: 20_000,
  },
});
