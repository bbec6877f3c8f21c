/** "1 student is", "12 students are". */
export const counted = (count: number, one: string, more: string): string =>
  `${count} ${count === 1 ? one : more}`;

/** A teacher's reason, closed with one full stop unless it ends a sentence already. */
export function endSentence(text: string): string {
  const trimmed = text.trimEnd();
  return trimmed === '' || /[.!?…]$/.test(trimmed) ? trimmed : `${trimmed}.`;
}

/** "Ana", "Ana and Ben", "Ana, Ben and Cleo". Empty texts are left out. */
export function joinWithAnd(texts: readonly string[]): string {
  const words = texts.filter((text) => text !== '');
  const last = words.at(-1) ?? '';
  return words.length < 2 ? last : `${words.slice(0, -1).join(', ')} and ${last}`;
}
