import { expect, it } from 'vitest';
import { displayNames, toldApart, toldApartInClass } from './names';

it('tells namesakes apart, and in class without the first name that a child does not go by', () => {
  const children = [
    ['Sam', 'Sam Berg'],
    ['Sam', 'Samantha van der Lee'],
    ['Sam', 'Oluwaseun Eze'],
    ['Ana', 'Anastasia Silva'],
    ['Jose', 'Jose Ek'],
    ['José', 'José Prado'],
  ].map(([goesBy = '', fullName = '']) => ({ id: fullName, goesBy, fullName }));
  expect(toldApart(children)).toEqual([
    'Sam Berg',
    'Sam (Samantha van der Lee)',
    'Sam (Oluwaseun Eze)',
    'Ana',
    'Jose Ek',
    'José Prado',
  ]);
  expect(toldApartInClass(children)).toEqual([
    'Sam Berg',
    'Sam Lee',
    'Sam Eze',
    'Ana',
    'Jose Ek',
    'José Prado',
  ]);
});

it('numbers two children of one name alike in every list', () => {
  const emma = (id: string) => ({ id, goesBy: 'Emma', fullName: 'Emma Nguyen' });
  const [first, second, ana] = [emma('a'), emma('b'), { id: 'c', goesBy: 'Ana', fullName: 'Ana Silva' }];
  for (const tellApart of [toldApart, toldApartInClass]) {
    expect(tellApart([first, ana, second])).toEqual(['Emma Nguyen (1)', 'Ana', 'Emma Nguyen (2)']);
    // A list can name the same child twice.
    expect(tellApart([second, first, second]).map((name) => name.slice(-3))).toEqual(['(2)', '(1)', '(2)']);
    expect(tellApart([first, first])).toEqual(['Emma Nguyen', 'Emma Nguyen']);
  }
  const nguyen = { first_name: 'Emma', last_name: 'Nguyen', preferred_name: null };
  const silva = { first_name: 'Anastasia', last_name: 'Silva', preferred_name: 'Ana' };
  const listed = [
    { id: 'b', ...nguyen },
    { id: 'c', ...silva },
    { id: 'a', ...nguyen },
  ];
  expect([...displayNames(listed).values()]).toEqual(['Emma Nguyen (2)', 'Ana Silva', 'Emma Nguyen (1)']);
});

it('tells namesakes of two classes apart by the class, and numbers those of one as its own list does', () => {
  const emma = (id: string, section?: string) => ({ id, section, goesBy: 'Emma', fullName: 'Emma Nguyen' });
  expect(toldApart([emma('a', 'Room 12'), emma('b', 'Room 14'), emma('c', 'Room 12'), emma('d')])).toEqual([
    'Emma Nguyen (1, Room 12)',
    'Emma Nguyen (Room 14)',
    'Emma Nguyen (2, Room 12)',
    'Emma Nguyen',
  ]);
  expect(toldApart([emma('b', 'Room 12'), emma('a', 'Room 12')])).toEqual([
    'Emma Nguyen (2)',
    'Emma Nguyen (1)',
  ]);
});
