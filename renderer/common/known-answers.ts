let known = new Map<string, unknown>();

/** What the last screens were told, by question: the next one begins with it, and asks all the same. */
export const knownAnswers = () => known;

/**
 * Whatever she does may change it, so it is forgotten as a press begins and again as it ends. An answer that was on its way
 * meanwhile goes to the old ones, where nobody looks any more.
 */
export function forgetAnswers(): void {
  known = new Map();
}
