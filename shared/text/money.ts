/** Money is whole cents everywhere; only what is typed and what is read is in dollars. */

/** "$15.00", "-$2.50" */
export function formatCents(cents: number): string {
  const magnitude = Math.abs(cents);
  const dollars = Math.floor(magnitude / 100);
  return `${cents < 0 ? '-' : ''}$${dollars}.${String(magnitude % 100).padStart(2, '0')}`;
}

/** What a money field holds, in cents. An empty field is nothing; a text that is no number gives `NaN`. */
export const dollarsToCents = (typed: string): number => Math.round(Number(typed) * 100);
