/*
 * Tells the browser that the screen is locked, lifts the cover by its button, and then reports the
 * screen as open. The late news must not bring the cover back, so the program's own status is
 * asked at the end.
 */
import { expect, onTestFinished, test } from 'vitest';
import { startProgram } from './harness';

/** The browser has this class, but TypeScript's types for pages do not. */
declare const IdleDetector: new () => EventTarget & {
  screenState: string;
  start(options: { threshold: number }): Promise<void>;
};

test('lifted after the screen was locked, the cover stays up when the browser hears at last that it is open', async () => {
  const program = await startProgram();
  onTestFinished(async () => void (await program.quit()));
  const { page } = program;
  const browser = await page.context().newCDPSession(page);
  const screen = (isScreenUnlocked: boolean) =>
    browser.send('Emulation.setIdleOverride', { isUserActive: true, isScreenUnlocked });
  await screen(false);
  const show = page.getByRole('button', { name: 'Show my screen' });
  await show.click();
  await show.waitFor({ state: 'hidden' });

  // Not awaited here: it ends when the detector no longer reads "locked", which line by line comes
  // after the unlocking below. Awaiting it now would wait forever.
  const heard = page.evaluate(async () => {
    const detector = new IdleDetector();
    await detector.start({ threshold: 60_000 });
    while (detector.screenState === 'locked')
      await new Promise((resolve) => detector.addEventListener('change', resolve, { once: true }));
  });
  await screen(true);
  await heard;
  expect(await program.call('app:status')).toMatchObject({ data: { concealed: false } });
});
