/*
 * Opens one screen in a browser with a prepared answer for the freshness channel, then swaps that
 * answer and presses the button to see the warning go and come back.
 */
import { afterAll, expect, test } from 'vitest';
import { closeBrowser, openScreen } from '../testing/page';

afterAll(closeBrowser);

test('warns of a printed copy that is out of date, and of nothing else', async () => {
  const CHANNEL = 'documents:binder-freshness';
  const printedAt = '2026-10-05T09:00:00.500';
  const stale = () => ({
    freshness: { state: 'stale-changed', stale: true, reason: 'Health changed.', printedAt },
  });
  const { page, answers, calls } = await openScreen('testing/binder', 'Binder', { [CHANNEL]: stale });
  const notice = page.getByRole('status').locator('.reason');
  expect(await notice.textContent()).toBe(
    'Health changed. The copy you printed on 2026-10-05 does not say this.',
  );
  expect(calls[0]?.payload).toEqual({ document: 'support-card', studentId: 'ana', yearId: 'year' });

  // The second answer is stale too, so only its null `printedAt` keeps the warning away.
  for (const quiet of [
    () => ({ freshness: { state: 'fresh', stale: false, reason: '', printedAt } }),
    () => ({ freshness: { state: 'never-printed', stale: true, reason: 'None yet.', printedAt: null } }),
    () => Promise.reject(new Error('No answer.')),
  ]) {
    answers[CHANNEL] = quiet;
    await page.getByRole('button').click();
    await expect.poll(() => page.locator('#root').textContent()).toBe('printed');
    // Brings the warning back before the next round. Without it, the text would already be
    // "printed", and the next quiet answer would prove nothing.
    answers[CHANNEL] = stale;
    await page.getByRole('button').click();
    await notice.waitFor();
  }
});
