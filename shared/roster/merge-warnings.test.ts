import { expect, test } from 'vitest';
import { namesShareNothing } from './merge-warnings';

const record = (first_name: string, last_name: string, preferred_name: string | null = null) => ({
  first_name,
  last_name,
  preferred_name,
});

test.each([
  ['one name spelled two ways', record('Shea', "O'Neill"), record('Jo', 'O Neill'), false],
  ['one name without its accents', record('José', 'Peña'), record('Jose', 'Ruiz'), false],
  ['first and last name exchanged', record('Kim', 'Lee'), record('Lee', 'Park'), false],
  ['only the goes-by name', record('Robert', 'Diaz', 'Bo'), record('Bo', 'Park'), false],
  ['nothing', record('Ana', ''), record('Ben', ''), true],
  ['a name in another script', record('محمد', 'علي'), record('محمد', 'حسن'), false],
  ['no letter to compare', record('?', ''), record('?', ''), true],
])('what two records share: %s', (_case, one, other, nothing) => {
  expect(namesShareNothing(one, other)).toBe(nothing);
});
