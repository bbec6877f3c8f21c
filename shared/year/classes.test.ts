import { expect, test } from 'vitest';
import { cannotRemoveClass, classRemovalKeeps, classRemoved, classRestored } from './classes';

test('removing a class and bringing it back speak of nobody, of one child and of several', () => {
  expect([0, 1, 2].map((count) => cannotRemoveClass('Room 12', count)?.split('.')[0])).toEqual([
    undefined,
    'Room 12 has 1 student on its roll',
    'Room 12 has 2 students on its roll',
  ]);
  expect([0, 1, 2].map((count) => classRemovalKeeps('Room 12', count).split('.')[0])).toEqual([
    'Room 12 has nobody filed under it',
    'Room 12 has 1 removed student filed under it',
    'Room 12 has 2 removed students filed under it',
  ]);
  expect(classRemoved('Room 12', 0)).toBe('Room 12 was removed.');
  expect(classRemoved('Room 12', 1)).toContain(' 1 removed student stays filed under it');
  expect(classRemoved('Room 12', 2)).toContain(' 2 removed students stay filed under it');
  expect(classRestored('Room 12', 0)).toMatch(/with its subjects and its records\.$/);
  expect(classRestored('Room 12', 1)).toContain(' 1 removed student is filed under it again');
  expect(classRestored('Room 12', 2)).toContain(' 2 removed students are filed under it again');
});
