import { expect, it } from 'vitest';
import { toldApart, toldApartInClass } from './names';

it('tells namesakes apart, and in class without the first name that a child does not go by', () => {
  const children = [
    ['Sam', 'Sam Berg'],
    ['Sam', 'Samantha van der Lee'],
    ['Sam', 'Oluwaseun Eze'],
    ['Ana', 'Anastasia Silva'],
  ].map(([goesBy = '', fullName = '']) => ({ id: fullName, goesBy, fullName }));
  expect(toldApart(children)).toEqual([
    'Sam Berg',
    'Sam (Samantha van der Lee)',
    'Sam (Oluwaseun Eze)',
    'Ana',
  ]);
  expect(toldApartInClass(children)).toEqual(['Sam Berg', 'Sam Lee', 'Sam Eze', 'Ana']);
});
