import { all, only, type Rule, telling } from './rule';

export const MAX_FREE_TEXT = 20_000;

export const text = (longest = 4096): Rule<string> =>
  telling({ longest }, (value, field) => {
    if (typeof value !== 'string') return `"${field}" must be a string`;
    return value.length > longest && `"${field}" is too long`;
  });

/** Narratives and notes, which may be long. */
export const freeText = text(MAX_FREE_TEXT);

export const isBlank = (value: unknown) => typeof value !== 'string' || value.trim() === '';

/** A text with something in it, and of any length. */
export const notBlank = (complaint: string): Rule<string> =>
  telling(
    { blank: complaint },
    only((value) => !isBlank(value), complaint),
  );

/** A text with something in it besides white space. */
export const filledText = (longest: number, ifBlank: string): Rule<string> =>
  all(text(longest), notBlank(ifBlank));

/** A text with one complaint for everything that can be wrong with it. */
export const shortText = (longest: number, complaint: string): Rule<string> =>
  telling(
    { longest },
    only((value) => typeof value === 'string' && value.length <= longest, complaint),
  );

type Word = string | number;

/** Exactly one of these words or numbers, in upper and lower case as they stand here. */
export function oneOf<const W extends Word>(
  words: readonly W[],
  complaint = `$ must be one of ${words.join(', ')}`,
): Rule<W> {
  return only((value) => words.includes(value as W), complaint);
}

/** One of these words, after a look at its length. */
export const word = <const W extends string>(
  longest: number,
  words: readonly W[],
  complaint?: string,
): Rule<W> => all(text(longest), oneOf(words, complaint));
