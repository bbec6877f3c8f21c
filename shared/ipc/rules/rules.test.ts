/*
 * Tests the rules through their exact complaints, since the wording and which fault is reported
 * first are both part of what a page sees. The first group gives single values to single rules,
 * and the second checks objects, entries and lists, where the order of the checks matters. Many
 * inputs have several faults at once, to pin down which one wins.
 */
import { describe, expect, it } from 'vitest';
import {
  clockTime,
  date,
  dateRange,
  entries,
  filledText,
  flag,
  hundredths,
  id,
  idList,
  list,
  noPayload,
  nullable,
  object,
  oneOf,
  optional,
  orNull,
  payload,
  type Rule,
  recordIds,
  text,
  time,
  timestamp,
} from './index';

const PASSES = undefined;
/**
 * A rule may pass a value with false or undefined. Both become undefined here, so `toBe(PASSES)`
 * holds for either. The field is called "f", which is why the complaints name it.
 */
const complaint = (rule: Rule<unknown>, value: unknown, siblings = {}) =>
  rule(value, 'f', siblings) || undefined;

describe('one value', () => {
  // Lengths are in UTF-16 units: two emoji make 4, too long for 3 but not for 4. Several rows fix
  // an order: three spaces against a limit of 2 are too long before they are blank, and a date
  // with a time fails on length before its shape is looked at.
  it.each<[string, Rule<unknown>, unknown, string | undefined]>([
    ['an emoji counts two', text(3), '🙂🙂', '"f" is too long'],
    ['a text as long as allowed', text(4), '🙂🙂', PASSES],
    ['a number in place of a text', text(), 5, '"f" must be a string'],
    ['null in an optional field', optional(text()), null, '"f" must be a string'],
    ['null in a nullable field', nullable(text()), null, PASSES],
    ['nothing where null is a choice', orNull(id), undefined, '"f" must be a string'],
    ['a blank text that is too long', filledText(2, 'say something'), '   ', '"f" is too long'],
    ['a blank text', filledText(3, 'say something'), ' \u00a0\n', 'say something'],
    ['a word in capitals', oneOf(['iep', '504']), 'IEP', '"f" must be one of iep, 504'],
    ['a word for yes', flag, 'yes', '"f" must be a boolean'],
    ['the largest grade', hundredths, 100_000_000, PASSES],
    ['more than the largest grade', hundredths, 100_000_001, '"f" is unreasonably large'],
    ['half a hundredth', hundredths, 12.5, '"f" must be an integer number of hundredths'],
    ['a negative grade', hundredths, -1, '"f" cannot be negative'],
    ['a leap day', date, '2024-02-29', PASSES],
    ['a leap day of 1900', date, '1900-02-29', '"f" is not a real date'],
    ['a short month', date, '2024-2-29', '"f" must be YYYY-MM-DD'],
    ['a date with a time', date, '2024-02-29T00:00', '"f" is too long'],
    ['midnight', time, '00:00', PASSES],
    ['hour 24', time, '24:00', '"f" must be a time like 09:15'],
    ['no time', time, null, '"f" is required'],
    ['a schedule time with seconds', clockTime, '09:15:00', '"f" must be a time like 09:15'],
    ['a time with a zone', timestamp, '2024-03-01T08:00:00Z', '"f" must be YYYY-MM-DDTHH:MM:SS, local time'],
    ['a time on no day', timestamp, '2024-02-30T08:00:00', '"f" is not a real date'],
    ['a timestamp at hour 24', timestamp, '2024-03-01T24:00:00', '"f" is not a real time of day'],
    ['an empty id in a loose list', idList, [''], PASSES],
    ['an empty id in a strict list', recordIds, [''], '"f" must contain ids'],
    ['51 loose ids', idList, Array(51).fill('a'), '"f" is too long'],
    ['51 strict ids', recordIds, Array(51).fill('a'), '"f" has too many entries'],
    ['nothing for nothing', noPayload, undefined, PASSES],
    ['an empty object for nothing', noPayload, {}, PASSES],
    ['a field for nothing', noPayload, { a: null }, 'expects no payload'],
  ])('%s', (_name, rule, value, expected) => {
    expect(complaint(rule, value)).toBe(expected);
  });
});

describe('objects', () => {
  // `dateRange.to` looks up its sibling by the name `from`, so that field must keep its name here.
  // Its own rule is only `text(10)`, because the rule for `to` also checks that it is a real date.
  const lesson = payload(
    { name: text(5), from: text(10), to: dateRange.to },
    ({ name }) => name === 'x' && 'no x',
  );
  // Both ends are the same day, the shortest range that passes.
  const valid = { name: 'a', from: '2024-01-01', to: '2024-01-01' };

  // With `from` "x" and `to` 5, `from` passes as a short text, then `to` fails as a text before
  // either date is examined. The last row needs `JSON.parse`, which makes `__proto__` an own key;
  // in an object literal it would address the prototype and leave no key to find.
  it.each<[string, unknown, string | undefined]>([
    ['a day as a range', valid, PASSES],
    ['a list', [valid], 'payload must be an object'],
    [
      'unknown fields before anything else',
      { zeta: 1, name: 5, alpha: 1 },
      'unexpected field(s): zeta, alpha',
    ],
    ['the first fault in the order of the rules', { to: 5, name: 5 }, '"name" must be a string'],
    ['both ends are texts before either is a date', { ...valid, from: 'x', to: 5 }, '"to" must be a string'],
    ['a range that runs backwards', { ...valid, to: '2023-12-31' }, '"to" must not be before "from"'],
    ['what ties the fields together comes last', { ...valid, name: 'x' }, 'no x'],
    ['a field that every object inherits', JSON.parse('{"__proto__":1}'), 'unexpected field(s): __proto__'],
  ])('%s', (_name, value, expected) => {
    expect(complaint(lesson, value)).toBe(expected);
  });

  it('tests entries and items in the order they stand, and names an entry by its key', () => {
    // The key is given to the name rule both as value and as field, so `$` becomes the key itself.
    const grades = entries(oneOf(['a', 'b'], 'unknown $'), flag);
    // The value of `b` fails before the unknown key `c` is reached; the next line swaps the two,
    // and the other complaint comes first.
    expect(complaint(grades, { b: 1, c: true })).toBe('"b" must be a boolean');
    expect(complaint(grades, { c: true, b: 1 })).toBe('unknown "c"');
    const days = list(object('each day must be an object', { on: flag }), {
      most: 2,
      tooMany: 'too many days',
    });
    // The first item passes, so the list goes on to the second, and the item's own complaint is
    // returned.
    expect(complaint(days, [{ on: true }, 3])).toBe('each day must be an object');
    // Each item is wrong as well, but the length is checked before any item.
    expect(complaint(days, [3, 3, 3])).toBe('too many days');
  });
});
