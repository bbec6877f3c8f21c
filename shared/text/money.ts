/** Amounts are stored in whole cents. They are in dollars only where people type or read them. */

/** Such as "$15.00" or "-$2.50". */
export function formatCents(cents: number): string {
  const magnitude = Math.abs(cents);
  const dollars = Math.floor(magnitude / 100);
  return `${cents < 0 ? '-' : ''}$${dollars}.${String(magnitude % 100).padStart(2, '0')}`;
}

/** Converts the text of a money field to cents. An empty field gives 0, and a text that is not a number gives `NaN`. */
export const dollarsToCents = (typed: string): number => Math.round(Number(typed) * 100);
