/** Returns a random number from 0 up to, but not including, 1. Groups and seating use no other source of chance. */
export type RandomSource = () => number;

/** `Math.random`, because it is fast: arranging seats takes millions of numbers. */
export const systemRandom: RandomSource = Math.random;

/** Returns a shuffled copy. Every order is equally likely. */
export function shuffle<T>(items: readonly T[], rng: RandomSource): T[] {
  const shuffled = [...items];
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const chosen = Math.floor(rng() * (last + 1));
    [shuffled[last], shuffled[chosen]] = [shuffled[chosen] as T, shuffled[last] as T];
  }
  return shuffled;
}

/**
 * Returns a random item, with a chance in proportion to its weight. If no weight is above 0, all items have the same chance.
 */
export function weightedPick<T>(
  items: readonly T[],
  weights: readonly number[],
  rng: RandomSource,
): T | undefined {
  if (items.length === 0) return undefined;
  const weightOf = (index: number) => Math.max(weights[index] ?? 0, 0);
  const total = items.reduce((sum, _, index) => sum + weightOf(index), 0);
  if (total === 0) return items[Math.floor(rng() * items.length)];

  let roll = rng() * total;
  // Because of rounding, `roll` may still not be below 0 after the last item.
  return (
    items.find((_, index) => {
      roll -= weightOf(index);
      return roll < 0;
    }) ?? items.at(-1)
  );
}
