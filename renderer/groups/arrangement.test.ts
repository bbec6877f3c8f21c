import { expect, it } from 'vitest';
import { afterMove } from './arrangement';

it('moves one child, and leaves nobody in two groups', () => {
  const groups = ['ab', 'ca', 'd'].map((ids, sort) => ({
    ...{ id: ids, label: ids, sort },
    members: [...ids].map((id) => ({ id, goesBy: id })),
  }));
  expect(afterMove({ groups }, 'd', 1)).toEqual([['a', 'b'], ['c', 'd'], []]);
  expect(afterMove({ groups }, 'a', 2)).toEqual([['b'], ['c'], ['d', 'a']]);
  expect(afterMove({ groups }, 'a', null)).toEqual([['b'], ['c'], ['d']]);
});
