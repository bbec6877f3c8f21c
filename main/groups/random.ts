/** The only chance in groups and seating. Each answer is a number from 0 up to, but not, 1. */
export type RandomSource = () => number;

/** Cheap, because arranging seats draws millions of numbers. */
export const systemRandom: RandomSource = Math.random;

/** A new list in which every order is equally likely. */
export function shuffle<T>(items: readonly T[], rng: RandomSource): T[] {
  const shuffled = [...items];
  for (let last = shuffled.length - 1; last > 0; last -= 1) {
    const chosen = Math.floor(rng() * (last + 1));
    [shuffled[last], shuffled[chosen]] = [shuffled[chosen] as T, shuffled[last] as T];
  }
  return shuffled;
}

/** One item, as likely as its weight; while nothing weighs anything, each as likely as the others. */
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
  // Rounding can leave a crumb after the last item.
  return (
    items.find((_, index) => {
      roll -= weightOf(index);
      return roll < 0;
    }) ?? items.at(-1)
  );
}
