/*
 * Runs `scanStudentText` on short notes to fix how much text after an @ counts as a name, which
 * child it means, and when a note counts as unresolved.
 */
import { expect, test } from 'vitest';
import { scanStudentText } from './student-text';

const child = (studentId: string, legalFirst: string, legalLast: string, goesBy = legalFirst) => ({
  studentId,
  goesBy,
  legalFirst,
  legalLast,
});
/**
 * Two children answer to "Sam", one by a goes-by name and one by a legal first name, so only a
 * last name tells them apart. "Zoë" covers accents.
 */
const roster = [
  child('sam-o', 'Samuel', 'Okafor', 'Sam'),
  child('sam-l', 'Sam', 'Lee'),
  child('zoe', 'Zoë', 'Park'),
];

test.each([
  ['no mention at all', [], false],
  ['with @Zoë today.', [['Zoë', 'zoe']], false],
  ['with @ZOE\u0308 Park, later', [['ZOE\u0308 Park', 'zoe']], false],
  [
    '@Sam Okafor helped @Sam Lee',
    [
      ['Sam Okafor', 'sam-o'],
      ['Sam Lee', 'sam-l'],
    ],
    false,
  ],
  ['@Sam helped', [['Sam', undefined]], true],
  ['@Sam  Okafor', [['Sam', undefined]], true],
  ['write to ana@school.org', [['school', undefined]], true],
  ['@{11111111} and @ nobody', [], false],
])('%s', (text, mentions, unresolved) => {
  const scanned = scanStudentText(text, roster);
  expect(scanned.mentions.map(({ token, studentId }) => [token, studentId])).toEqual(mentions);
  expect(scanned.hasUnresolvedMention).toBe(unresolved);
});

test('two children who share the name are both told', () => {
  expect(scanStudentText('Ask @Sam.', roster).mentions[0]?.ambiguousWith).toEqual(['sam-o', 'sam-l']);
});

test('a name typed with its accents is that child’s, also beside one without', () => {
  const both = [child('jose', 'Jose', 'Cruz'), child('josé', 'José', 'García')];
  expect(scanStudentText('@José and @Jose', both).mentions).toMatchObject([
    { studentId: 'josé' },
    { studentId: 'jose' },
  ]);
  // Without Jose on the roster, the exact spelling finds nobody, and the comparison without
  // accents leads to José alone.
  expect(scanStudentText('@jose', both.slice(1)).hasUnresolvedMention).toBe(false);
});
