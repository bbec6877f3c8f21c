const collator = new Intl.Collator();

/** Compares two names the way a class list is ordered where the teacher lives. */
export const byLocale: (a: string, b: string) => number = collator.compare;
