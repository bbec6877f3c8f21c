/*
 * Pins how a count of rotations becomes places on the board, and when a full round is over.
 */
import { expect, it } from 'vitest';
import { arrangement, roundsComplete } from './rotation';

// Places wrap round: with four stations, position 5 gives the same board as 1, and at -1 group A
// goes to index (-1 + 4) % 4 = 3. Without stations, every group waits.
it.each([
  ['ABC', '1234', 0, 'A B C -', ''],
  ['ABC', '1234', 1, '- A B C', ''],
  ['ABC', '1234', 5, '- A B C', ''],
  ['ABC', '1234', -1, 'B C - A', ''],
  ['ABCDE', '1234', 2, 'C D A B', 'E'],
  ['AB', '', 3, '', 'AB'],
])('the groups %s at the stations %s after %i rotations', (groups, stations, position, standing, waiting) => {
  const board = arrangement([...groups], [...stations], position);
  expect(board.cells.map(({ station }) => station).join('')).toBe(stations);
  expect(board.cells.map(({ group }) => group ?? '-').join(' ')).toBe(standing);
  expect(board.waiting.join('')).toBe(waiting);
});

it.each([
  [4, 4, true],
  [3, 4, false],
  [0, 0, false],
])('after %i rotations of %i stations everybody has been everywhere: %s', (position, stations, complete) => {
  expect(roundsComplete(position, stations)).toBe(complete);
});
