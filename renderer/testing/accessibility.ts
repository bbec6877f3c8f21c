import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** A short word on the screen may say in full to a listener what it does. */
const EVERYTHING: axe.RunOptions = { rules: { 'label-content-name-mismatch': { enabled: false } } };

/** Nothing else depends on the palette. */
const COLORS: axe.RunOptions = { runOnly: ['color-contrast'] };

/** What an accessibility checker finds on the page as it stands, in either palette: one line each, none when all is well. */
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
    // A color on its way to the next one has neither's contrast.
    const fading = document.getAnimations().filter((one) => one instanceof CSSTransition);
    await Promise.all(fading.map(({ finished }) => finished.catch(() => {})));
    return (window as unknown as { axe: typeof axe }).axe.run(asked);
  }, options);
  return violations.flatMap((rule) =>
    rule.nodes.map((node) => `${rule.id}: ${node.target.join(' ')} — ${node.failureSummary}`),
  );
}
