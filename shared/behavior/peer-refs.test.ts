import { describe, expect, it, test } from 'vitest';
import {
  extractMentions,
  hasPlainNames,
  initialsOf,
  mentionToken,
  renderPeerReferences,
  scanForPlainNames,
  textForPrint,
  WITHHELD_TEXT,
} from './peer-refs';

const child = (studentId: string, legalFirst: string, legalLast: string, goesBy = legalFirst) => ({
  studentId,
  goesBy,
  legalFirst,
  legalLast,
});
const SAM = '11111111-aaaa';
const roster = [
  child(SAM, 'Samuel', 'Okafor', 'Sam'),
  child('22222222', 'Sam', 'Lee'),
  child('33333333', 'José', "O'Neill"),
  child('44444444', 'Élodie', ''),
  child('55555555', 'Juan', 'Ruiz', 'J.R.'),
  child('66666666', "D'Andre", 'Cole'),
  child('77777777', '子涵', '王'),
  child('88888888', 'Mary-Kate', 'Łoś'),
  child('99999998', 'Marykate', 'Lee'),
  child('99999997', '伟', '-'),
];

test('a reference prints as initials, in full only where asked, and never as an id', () => {
  const text = `${mentionToken(SAM)} hit ${mentionToken('44444444')} and ${mentionToken('99999999')}. @{1234567}`;
  expect(renderPeerReferences(text, { roster, style: 'initials' })).toBe(
    'S.O. hit É. and [a student]. @{1234567}',
  );
  expect(renderPeerReferences(text, { roster, style: 'full' })).toBe(
    'Sam Okafor hit Élodie and [a student]. @{1234567}',
  );
  expect(extractMentions(text).map((mention) => mention.studentId)).toEqual([SAM, '44444444', '99999999']);
  expect(initialsOf(child('5', '', 'Park', ''))).toBe('P.');
  expect(initialsOf(child('5', '伟', '王'))).toBe('王.');
  const alone = { roster: [child(SAM, '伟', '')], style: 'initials' } as const;
  expect(renderPeerReferences(mentionToken(SAM), alone)).toBe('[a student]');
});

test('one plain name withholds every text of the entry, empty ones too', () => {
  const options = { roster, style: 'initials' } as const;
  expect(textForPrint({ body: '', entryUnresolved: true }, options)).toBe(WITHHELD_TEXT);
  expect(textForPrint({ body: 'Fine.', entryUnresolved: false }, options)).toBe('Fine.');
});

describe('names typed as words', () => {
  const found = (text: string, excludeStudentIds: string[] = []) =>
    scanForPlainNames(text, roster, { excludeStudentIds }).map((hit) => [hit.matched, hit.candidates]);

  test.each([
    ['samuel okafor pushed', [['samuel okafor', [SAM]]]],
    ['Then Sam Okafor left.', [['Sam Okafor', [SAM]]]],
    ['Sam, again', [['Sam', [SAM, '22222222']]]],
    ['Okafor and Samantha', []],
    [
      'José hit, ÉLODIE cried',
      [
        ['José', ['33333333']],
        ['ÉLODIE', ['44444444']],
      ],
    ],
    ['Then J.R. hit', [['J.R.', ['55555555']]]],
    ["JOSÉ O'NEILL", [["JOSÉ O'NEILL", ['33333333']]]],
    ['José\u0301s', []],
    [`${mentionToken(SAM)}Sam`, [['Sam', [SAM, '22222222']]]],
    [
      'D’Andre and José O’Neill',
      [
        ['D’Andre', ['66666666']],
        ['José O’Neill', ['33333333']],
      ],
    ],
    [
      'Jose, dandre and ELODIE; then d’Andre Cole',
      [
        ['Jose', ['33333333']],
        ['dandre', ['66666666']],
        ['ELODIE', ['44444444']],
        ['d’Andre Cole', ['66666666']],
      ],
    ],
    [
      'Mary Kate Los saw Marykate, mary-kate and jose oneill',
      [
        ['Mary Kate Los', ['88888888']],
        ['Marykate', ['88888888', '99999998']],
        ['mary-kate', ['88888888']],
        ['jose oneill', ['33333333']],
      ],
    ],
    ['ONeill, Los, SamLee and Cole - not by their last names', []],
    [
      '老师看见王子涵打了Élodie一下',
      [
        ['子涵', ['77777777']],
        ['Élodie', ['44444444']],
      ],
    ],
  ])('%s', (text, hits) => {
    expect(found(text)).toEqual(hits);
  });

  test.each([
    ['Mỹ took my pen. My pen and the book broke; the son of To hit MỸ.', ['Mỹ', 'MỸ']],
    ['Will ran, and will say so. WILL ran.', ['Will', 'WILL']],
    ['My tran and jose will call after the test.', ['My tran', 'jose']],
  ])('are more than a common word: %s', (text, names) => {
    const called = ['Mỹ', 'Thế', 'Tô', 'Sơn', 'Will', 'José', 'Test'];
    const children = called.map((name) => child(name, name, 'Trần'));
    expect(scanForPlainNames(text, children).map(({ matched }) => matched)).toEqual(names);
  });

  it('leave out the children of the entry', () => {
    expect(found('Sam hit', [SAM])).toEqual([['Sam', ['22222222']]]);
    expect(hasPlainNames('Sam hit', roster, { excludeStudentIds: [SAM, '22222222'] })).toBe(false);
  });

  it('are reported where they stand, also when an accent was typed apart from its letter', () => {
    const text = 'Cafe\u0301 with Jose\u0301 today';
    expect(scanForPlainNames(text, roster)).toEqual([
      { matched: 'Jose\u0301', index: text.indexOf('Jose'), candidates: ['33333333'] },
    ]);
  });
});
