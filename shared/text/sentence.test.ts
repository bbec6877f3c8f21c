import { expect, it } from 'vitest';
import { endSentence, joinWithAnd } from './sentence';

it.each([
  ['moved away', 'moved away.'],
  ['Moved away. \n\u00a0', 'Moved away.'],
  ['Did she move?', 'Did she move?'],
  ['and so on…', 'and so on…'],
  ['he said "no."', 'he said "no.".'],
  ['  ', ''],
])('closes %j as one sentence', (text, closed) => {
  expect(endSentence(text)).toBe(closed);
});

it('joins names as they are said', () => {
  expect([[], ['Ana'], ['Ana', 'Ben'], ['Ana', 'Ben', 'Cleo']].map(joinWithAnd)).toEqual([
    '',
    'Ana',
    'Ana and Ben',
    'Ana, Ben and Cleo',
  ]);
});
