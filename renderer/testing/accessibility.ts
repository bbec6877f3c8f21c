import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** All rules but one: a button with a short text may have a longer name for screen readers. */
const EVERYTHING: axe.RunOptions = { rules: { 'label-content-name-mismatch': { enabled: false } } };

/** The only rule whose result depends on the palette. */
const COLORS: axe.RunOptions = { runOnly: ['color-contrast'] };

/** Returns the accessibility faults of the page as it is now, in the light and the dark palette, with one line each. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.emulateMedia({ colorScheme: 'light', reducedMotion: 'reduce' });
  await page.evaluate(axe.source);
  const faults = await find(page, EVERYTHING);
  await page.emulateMedia({ colorScheme: 'dark', reducedMotion: 'reduce' });
  faults.push(...(await find(page, COLORS)).map((fault) => `dark: ${fault}`));
  await page.emulateMedia({ colorScheme: 'light', reducedMotion: null });
  return faults;
}

async function find(page: Page, options: axe.RunOptions): Promise<string[]> {
  const { violations } = await page.evaluate(async (asked) => {
    // Waits for all transitions, because a color that is still changing has a wrong contrast.
    const fading = document.getAnimations().filter((one) => one instanceof CSSTransition);
    await Promise.all(fading.map(({ finished }) => finished.catch(() => {})));
    return (window as unknown as { axe: typeof axe }).axe.run(asked);
  }, options);
  return violations.flatMap((rule) =>
    rule.nodes.map((node) => `${rule.id}: ${node.target.join(' ')} — ${node.failureSummary}`),
  );
}
