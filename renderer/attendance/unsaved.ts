import { useCallback, useReducer } from 'react';
import type { RegisterMark } from './entry';

type Marks = ReadonlyMap<string, RegisterMark>;

const NONE: Marks = new Map();

/** Kept while the program runs: whoever looks something up in the middle of the register goes on where she was. */
const unsaved = new Map<string, Marks>();

/** What was typed for a class and day, and not saved. */
export function useUnsavedMarks(sectionId: string, date: string) {
  const key = `${sectionId} ${date}`;
  const [, drawAnew] = useReducer((turn: number) => turn + 1, 0);
  const change = useCallback(
    (next: (marks: Marks) => Marks) => {
      unsaved.set(key, next(unsaved.get(key) ?? NONE));
      drawAnew();
    },
    [key],
  );
  return [unsaved.get(key) ?? NONE, change] as const;
}

/** The dates that have marks which are in no register yet. */
export const unsavedDates = (): string[] =>
  [
    ...new Set([...unsaved].flatMap(([key, marks]) => (marks.size > 0 ? key.split(' ').slice(-1) : []))),
  ].sort();
