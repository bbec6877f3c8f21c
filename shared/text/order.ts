const collator = new Intl.Collator();

/** Compares two names the way a class list is ordered where the teacher lives. */
export const byLocale: (a: string, b: string) => number = collator.compare;

/** By character, which is the order of dates and of clock times. */
export const byText = (a: string, b: string): number => Number(a > b) - Number(a < b);
