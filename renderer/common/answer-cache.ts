let known = new Map<string, unknown>();

/** Returns the cached answers by key. The next screen starts with them, but still loads again. */
export const cachedAnswers = () => known;

/**
 * Runs when a press begins and when it ends, since any action may change the answers. An answer that was requested before
 * goes into the old `Map`, which nobody reads any more.
 */
export function clearCachedAnswers(): void {
  known = new Map();
}
