import { list } from './objects';
import { all, either, is, only, optional, type Rule, say } from './rule';
import { MAX_FREE_TEXT, shortText, text } from './texts';

export const id = text(64);

/** The key of an insight card, as from `insightOccurrenceKey`. */
export const occurrenceKey = text(300);

/** A list of ids. An id may be an empty text. */
export const idList = list(shortText(64, 'each id in $ must be a short string'), { most: 50 });

/** A list of ids. No id may be an empty text. */
export const recordIds = list(
  only<string>(
    (value) => typeof value === 'string' && value !== '' && value.length <= 64,
    '$ must contain ids',
  ),
  { most: 50, tooMany: '$ has too many entries' },
);

export const someRecordIds = (ifNone: string): Rule<string[]> =>
  all(
    recordIds,
    only((ids) => (ids as string[]).length > 0, ifNone),
  );

export const flag: Rule<boolean> = only((value) => typeof value === 'boolean', '$ must be a boolean');

/** For actions that the page has to confirm: only true passes. */
export const yes = (complaint: string): Rule<true> =>
  all(
    flag,
    only<true>((value) => value === true, complaint),
  );

/** A text that is saved automatically. It may be empty, and there is one complaint for all mistakes. */
export const body = shortText(MAX_FREE_TEXT, '$ must be text within the length limit');

/** The id of a print template. */
export const templateId: Rule<string> = all(
  text(100),
  only((value) => /^[a-z0-9-]+$/.test(String(value)), 'templateId must be lowercase kebab-case'),
);

/**
 * The path to save to. Allowed only if the field named by `destination` is "save". Even then it may be absent, and the save
 * dialog asks for it.
 */
export const savePath = (destination: string): Rule<string | undefined> =>
  optional(
    either(
      is(destination, 'save'),
      text(),
      only(() => false, '$ only means anything for a save'),
    ),
  );

/** Accepts anything that can be written as JSON, if that text is not longer than `longest`. */
export const json =
  (longest: number, unwritable: string, tooLong: string): Rule<NonNullable<unknown> | null> =>
  (value, field) => {
    const length = jsonLength(value);
    if (length === undefined) return say(unwritable, field);
    return length > longest && say(tooLong, field);
  };

function jsonLength(value: unknown): number | undefined {
  try {
    return JSON.stringify(value)?.length;
  } catch {
    return undefined;
  }
}
