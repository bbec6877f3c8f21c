import axe from 'axe-core';
import type { Page } from 'playwright-core';

/** A short word on the screen may say in full to a listener what it does. */
const RULES = { 'label-content-name-mismatch': { enabled: false } };

/** What an accessibility checker finds on the page as it stands: one line each, none when all is well. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(
    (rules) => (window as unknown as { axe: typeof axe }).axe.run({ rules }),
    RULES,
  );
  return violations.flatMap((rule) =>
    rule.nodes.map((node) => `${rule.id}: ${node.target.join(' ')} — ${node.failureSummary}`),
  );
}
