/*
 * Starts the program with the address of a development server and looks at where its page was
 * loaded from. A server on this computer is used; for another host the program falls back to its
 * own files.
 */
import { context } from 'esbuild';
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './harness';

async function addressOfPage(server: string): Promise<string> {
  const program = await startProgram({ env: { ORV_DEV_SERVER: server } });
  onTestFinished(async () => void (await program.quit()));
  // The heading shows that a page has loaded, so the address is final.
  await program.page.getByRole('heading', { level: 1 }).waitFor();
  return program.page.url();
}

test('a developer can serve the pages herself, from this computer only', async () => {
  const pages = await context({});
  onTestFinished(() => pages.dispose());
  const { port } = await pages.serve({ servedir: 'dist/pages', host: '127.0.0.1', port: 0 });
  expect(await addressOfPage(`http://localhost:${port}`)).toBe(`http://localhost:${port}/index.html`);
  expect(await addressOfPage(`http://example.invalid:${port}`)).toMatch(/^file:/);
});
