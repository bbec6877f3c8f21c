let known = new Map<string, unknown>();

/**
 * Returns the cached answers of main, by the key of `useCachedAnswer`. A new screen starts with them, but still loads again.
 */
export const cachedAnswers = () => known;

/**
 * Empties the cache. `usePress` calls this before and after every action, since any action may change the data. A request
 * that is still under way puts its answer into the old `Map`, which nobody reads any more.
 */
export function clearCachedAnswers(): void {
  known = new Map();
}
