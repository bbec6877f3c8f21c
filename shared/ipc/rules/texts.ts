import { all, only, type Rule, telling } from './rule';

export const MAX_FREE_TEXT = 20_000;

export const text = (longest = 4096): Rule<string> =>
  telling({ longest }, (value, field) => {
    if (typeof value !== 'string') return `"${field}" must be a string`;
    return value.length > longest && `"${field}" is too long`;
  });

/** For narratives and notes, which may be long. */
export const freeText = text(MAX_FREE_TEXT);

export const isBlank = (value: unknown) => typeof value !== 'string' || value.trim() === '';

/** Accepts a text of any length that is not blank. */
export const notBlank = (complaint: string): Rule<string> =>
  telling(
    { blank: complaint },
    only((value) => !isBlank(value), complaint),
  );

/** Accepts a text that does not consist of white space alone. */
export const filledText = (longest: number, ifBlank: string): Rule<string> =>
  all(text(longest), notBlank(ifBlank));

/** Has the same complaint for everything that can be wrong with a text. */
export const shortText = (longest: number, complaint: string): Rule<string> =>
  telling(
    { longest },
    only((value) => typeof value === 'string' && value.length <= longest, complaint),
  );

type Word = string | number;

/** Accepts only these words or numbers. Upper and lower case have to match. */
export function oneOf<const W extends Word>(
  words: readonly W[],
  complaint = `$ must be one of ${words.join(', ')}`,
): Rule<W> {
  return only((value) => words.includes(value as W), complaint);
}

/** Does the same as `oneOf`, but checks the length of the text first. */
export const word = <const W extends string>(
  longest: number,
  words: readonly W[],
  complaint?: string,
): Rule<W> => all(text(longest), oneOf(words, complaint));
