/** Such as "1 student is" or "12 students are". */
export const counted = (count: number, one: string, more: string): string =>
  `${count} ${count === 1 ? one : more}`;

/** Adds a full stop to a reason that the teacher typed, unless the reason ends with ".", "!", "?" or "…". */
export function endSentence(text: string): string {
  const trimmed = text.trimEnd();
  return trimmed === '' || /[.!?…]$/.test(trimmed) ? trimmed : `${trimmed}.`;
}

/** Such as "Ana", "Ana and Ben" or "Ana, Ben and Cleo". Leaves out empty texts. */
export function joinWithAnd(texts: readonly string[]): string {
  const words = texts.filter((text) => text !== '');
  const last = words.at(-1) ?? '';
  return words.length < 2 ? last : `${words.slice(0, -1).join(', ')} and ${last}`;
}
