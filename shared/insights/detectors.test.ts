import { describe, expect, test } from 'vitest';
import type { AttendanceDay } from '../attendance/day';
import type { BehaviorSeverity } from '../behavior/kinds';
import type { ContactTone } from '../family/kinds';
import { frac } from '../grades/fraction';
import { addDays } from '../time';
import { attendancePattern } from './attendance';
import { behaviorShift } from './behavior';
import type { InsightCard } from './cards';
import { contactGateMet, contactStaleness } from './contact';
import { gradeSlide, type PeriodSnapshot } from './grade-slide';
import { missingWorkSpike } from './missing-work';

/** A Friday. */
const TODAY = '2027-03-05';
const ago = (days: number) => addDays(TODAY, -days);
const headlines = (card: InsightCard | undefined) => card?.rules.map(({ headline }) => headline) ?? [];

describe('a grade slide', () => {
  const period = (label: string, tenThousandths: number | null, more: Partial<PeriodSnapshot> = {}) => ({
    gradingPeriodId: label,
    label,
    startDate: label === 'Q2' ? '2026-11-16' : '2027-01-25',
    endDate: label === 'Q2' ? '2027-01-22' : '2027-04-02',
    grade:
      tenThousandths === null
        ? ({ present: false } as const)
        : ({ present: true, value: frac(tenThousandths, 10_000) } as const),
    countedScores: 8,
    categories: ['', 'tests'],
    ...more,
  });
  const child = { studentId: 'ana', subjectId: 'math', subjectName: 'Math' };
  const slide = (prior: PeriodSnapshot | null, current: PeriodSnapshot, percents: number[] = []) =>
    gradeSlide({
      ...child,
      prior,
      current,
      sequence: percents.map((percent, day) => ({
        date: addDays('2027-02-01', day),
        percent: frac(percent, 100),
      })),
    });

  test.each<[string, PeriodSnapshot | null, PeriodSnapshot, string[]]>([
    ['exactly 8 points', period('Q2', 8500), period('Q3', 7700), ['Math slid 8 points']],
    ['a hundredth less', period('Q2', 8500), period('Q3', 7701), []],
    ['rounded as the gradebook rounds', period('Q2', 9000), period('Q3', 8155), ['Math slid 9 points']],
    ['a rise', period('Q2', 7700), period('Q3', 8500), []],
    ['too few scores before', period('Q2', 9000, { countedScores: 7 }), period('Q3', 5000), []],
    ['too few scores now', period('Q2', 9000), period('Q3', 5000, { countedScores: 7 }), []],
    ['other categories', period('Q2', 9000, { categories: ['tests'] }), period('Q3', 5000), []],
    ['no grade', period('Q2', 9000), period('Q3', null), []],
    ['no period before', null, period('Q3', 5000), []],
  ])('from one period to the next: %s', (_, prior, current, found) => {
    expect(headlines(slide(prior, current))).toEqual(found);
  });

  test.each<[string, number[], string[]]>([
    ['every mean lower', [95, 90, 88, 86, 84, 82, 80, 78], ['Math has fallen 4 marking sets running']],
    ['only the end of it', [10, 95, 90, 88, 86, 84, 82, 80], ['Math has fallen 3 marking sets running']],
    ['the last two the same', [99, 95, 90, 88, 86, 84, 82, 88], []],
    ['a rise at the end', [99, 95, 90, 88, 86, 84, 82, 100], []],
    ['two falls', [90, 90, 90, 90, 80, 70], []],
  ])('within a period: %s', (_, percents, found) => {
    expect(headlines(slide(null, period('Q3', 8000), percents))).toEqual(found);
  });

  test('both are one card, with what it was worked out from', () => {
    const card = slide(period('Q2', 9000), period('Q3', 8155), [95, 90, 88, 86, 84, 82, 80, 78]);
    expect(card).toMatchObject({
      key: 'grade-slide|ana|math|2026-11-16|2027-04-02',
      severity: 'high',
      rules: [
        { math: 'Q2 90.0% → Q3 81.6% (8 and 8 counted scores, same categories)' },
        {
          math: 'Last-4-score average 89.8% → 81.0% across 5 windows ending 2027-02-08',
          from: '2027-02-01',
        },
      ],
    });
  });
});

describe('missing work', () => {
  /** Five weeks of school, without the weekends. */
  const schoolDays = Array.from({ length: 25 }, (_, day) => ago(32 - day - 2 * Math.floor(day / 5)));
  const tenDaysBack = schoolDays.at(-10) ?? '';
  const mark = (dueDate: string, missing = true, subjectName = 'Math') => ({
    ...{ assignmentId: '', subjectId: '', subjectName, dueDate, missing },
  });
  const look = (marks: ReturnType<typeof mark>[], sectionDueDates = schoolDays.slice(-5)) =>
    missingWorkSpike({ studentId: 'ana', schoolDays, sectionDueDates, marks });
  const done = (date: string) => mark(date, false);
  const three = '3 assignments missing in the last 10 school days';
  const run = '2 in a row missing, after a clean month';

  test.each<[string, ReturnType<typeof mark>[], string[]]>([
    ['3 in ten days', [mark(tenDaysBack), mark(ago(3)), mark(ago(2)), done(ago(1))], [three]],
    ['one of 3 a day earlier', [mark(ago(14)), mark(ago(3)), mark(ago(2)), done(ago(1))], []],
    ['a run at the end', [done(ago(5)), mark(ago(2)), mark(ago(1))], [run]],
    ['a run with an excused one in it', [done(ago(5)), mark(ago(3)), done(ago(2)), mark(ago(1))], []],
    ['another one 30 days before', [mark(ago(32)), done(ago(5)), mark(ago(2)), mark(ago(1))], []],
    ['another one 31 days before', [mark(ago(33)), done(ago(5)), mark(ago(2)), mark(ago(1))], [run]],
    ['a run of long ago', [mark(ago(16)), mark(ago(15))], []],
  ])('%s', (_, marks, found) => {
    expect(headlines(look(marks))).toEqual(found);
  });

  test('says nothing in a class with hardly any assignments', () => {
    const marks = [mark(ago(3)), mark(ago(2)), mark(ago(1))];
    expect(look(marks, schoolDays.slice(-4))).toBeUndefined();
    expect(look(marks, [...schoolDays.slice(-4), ago(0)])).toMatchObject({
      severity: 'high',
      key: `missing-work|ana||${ago(3)}|${ago(1)}`,
    });
  });

  test('names each subject once', () => {
    const marks = [mark(ago(3)), mark(ago(2), true, 'ELA'), mark(ago(1)), mark(ago(1), true, 'Art')];
    expect(look(marks)?.rules[0]?.math).toBe(`4 missing due ${ago(3)}–${ago(1)} · Math, ELA and Art`);
  });
});

describe('attendance', () => {
  const why = { reason: 'other', note: null } as const;
  const absent = (excused = false) => ({ status: 'absent', absence: { ...why, excused } }) as const;
  const late = (excused = false) => ({ tardy: { ...why, excused, arrival: '08:50' } });
  /**
   * Returns `count` days, `step` days apart, the last one today. `special` changes some of them; its keys count back from
   * today.
   */
  const days = (count: number, special: Record<number, Partial<AttendanceDay>>, step = 1): AttendanceDay[] =>
    Array.from({ length: count }, (_, back) => ({
      ...{ studentId: 'ana', date: ago(back * step), taken: true, status: 'present', outIntervals: [] },
      ...special[back],
    }));
  const look = (taken: AttendanceDay[], sectionTakenDays = 10) =>
    attendancePattern({ studentId: 'ana', days: taken, sectionTakenDays });

  test.each<[string, AttendanceDay[], string[]]>([
    [
      '3 unexcused absences',
      days(20, { 0: absent(), 4: absent(), 9: absent() }),
      ['3 unexcused absences in the last 10 taken days'],
    ],
    ['one of them earlier', days(20, { 0: absent(), 4: absent(), 10: absent() }), []],
    ['one of them excused', days(20, { 0: absent(), 4: absent(true), 9: absent() }), []],
    ['nothing decided yet', days(20, { 0: { status: 'absent' }, 4: absent(), 9: absent() }), []],
    [
      'a child who came late in the year',
      days(5, { 0: absent(), 1: absent(), 2: absent() }),
      ['3 unexcused absences in the last 5 taken days'],
    ],
    [
      'late 4 times, excused or not',
      days(20, { 0: late(), 2: late(true), 5: late(true), 9: late() }),
      ['Late 4 of the last 10 taken days'],
    ],
    [
      '3 of 4 Fridays, holidays between them',
      days(4, { 0: absent(), 1: absent(), 3: absent() }, 14),
      ['3 unexcused absences in the last 4 taken days', 'Unexcused 3 of the last 4 Fridays'],
    ],
    [
      'days whose register was not taken',
      days(20, { 0: absent(), 4: absent(), 9: { ...absent(), taken: false } }),
      [],
    ],
  ])('%s', (_, taken, found) => {
    expect(headlines(look(taken))).toEqual(found);
  });

  test('weekdays come in their order, with their dates', () => {
    const missed = [0, 4, 7, 11, 14, 18].map((back) => [back, absent()]);
    const card = look(days(28, Object.fromEntries(missed)));
    expect(card?.rules.slice(1).map(({ math }) => math)).toEqual([
      'Absent unexcused 2027-02-15, 2027-02-22, 2027-03-01 — all Mondays',
      'Absent unexcused 2027-02-19, 2027-02-26, 2027-03-05 — all Fridays',
    ]);
    expect(card).toMatchObject({ severity: 'high', from: '2027-02-15', to: TODAY });
  });

  test('says nothing before the class has ten days', () => {
    expect(look(days(9, { 0: absent(), 1: absent(), 2: absent() }), 9)).toBeUndefined();
  });
});

describe('behavior', () => {
  const look = (incidents: [daysAgo: number, severity?: BehaviorSeverity][], positives: number[] = []) => {
    const entry = { entryId: '', studentId: 'ana' };
    return behaviorShift({
      studentId: 'ana',
      asOf: TODAY,
      entries: [
        ...incidents.map(([days, severity = 'minor']) => ({
          ...{ ...entry, date: ago(days), kind: 'incident' as const, severity },
        })),
        ...positives.map((days) => ({
          ...entry,
          date: ago(days),
          kind: 'positive' as const,
          severity: null,
        })),
      ],
    });
  };
  const referral = 'First office referral of the year';

  test.each<[string, ReturnType<typeof look>, string[]]>([
    ['from none to 3', look([[30], [2], [1]]), ['3 incidents in 30 days, against their own usual 0']],
    ['only 2', look([[31], [2], [1]]), []],
    [
      'twice as often',
      look([[90], [50], [31], [3], [2], [1]]),
      ['3 incidents in 30 days, against their own usual 1.5'],
    ],
    ['as always', look([[90], [60], [50], [40], [31], [4], [3], [2], [1]]), []],
    ['praise', look([[2], [1]], [5, 4, 3]), []],
    ['tomorrow', look([[2], [1], [-1]]), []],
    ['a first referral', look([[10, 'office-referral']]), [referral]],
    ['a referral of last autumn', look([[40, 'office-referral']]), []],
    [
      'a second referral',
      look([
        [40, 'office-referral'],
        [3, 'office-referral'],
      ]),
      [],
    ],
  ])('%s', (_, card, found) => {
    expect(headlines(card)).toEqual(found);
  });

  test('shows the child’s own months', () => {
    expect(look([[91], [31], [5], [4], [3, 'office-referral']])).toMatchObject({
      ...{ severity: 'high', from: ago(5), to: ago(3) },
      rules: [
        {
          math: `3 entries ${ago(30)}–${TODAY}; 1 in the 60 days before (0.5 a month). Their own baseline, not the class's.`,
        },
        { math: `Office referral on ${ago(3)}; no earlier referral on record.` },
      ],
    });
  });
});

describe('contact home', () => {
  const call = (daysAgo: number, tone: ContactTone = 'neutral', summary = 'Spoke', studentId = 'ana') => ({
    ...{ entryId: '', studentId, date: ago(daysAgo), tone, summary, recipientIds: [] },
  });
  const yearStart = '2026-08-31';
  const look = (...records: ReturnType<typeof call>[]) =>
    contactStaleness({ studentId: 'ana', records, asOf: TODAY, yearStart });

  test.each<[string, InsightCard | undefined, string[], string[]]>([
    ['never', look(), ['No contact home yet this year'], [yearStart, yearStart]],
    [
      'a letter to everybody',
      look(call(3, 'neutral', ' ')),
      ['No contact home yet this year'],
      [yearStart, yearStart],
    ],
    ['six weeks ago', look(call(42)), [], []],
    ['a day more', look(call(43)), ['No contact home in 6 weeks'], [ago(43), ago(1)]],
    ['a concern 13 days ago', look(call(13, 'concern')), [], []],
    [
      'a concern 14 days ago',
      look(call(14, 'concern')),
      ['A concern was raised 14 days ago with nothing since'],
      [ago(14), TODAY],
    ],
    ['a concern that was followed up the same day', look(call(14, 'concern'), call(14, 'positive')), [], []],
    [
      'a concern 50 days ago',
      look(call(50, 'concern')),
      ['No contact home in 7 weeks', 'A concern was raised 50 days ago with nothing since'],
      [ago(50), ago(8)],
    ],
  ])('%s', (_, card, found, span) => {
    expect(headlines(card)).toEqual(found);
    expect(card ? [card.from, card.to] : []).toEqual(span);
  });

  test.each([
    [5, [call(60), call(1, 'neutral', 'Spoke', 'ben')], true],
    [5, [call(61), call(1, 'neutral', 'Spoke', 'ben')], false],
    [5, [call(1), call(2), call(3, 'neutral', '', 'ben')], false],
    [0, [], false],
  ])('counts in a class of %i when the log is in use', (size, records, met) => {
    const children = ['ana', 'ben', 'chloe', 'dev', 'eli'].slice(0, size);
    expect(contactGateMet(children, records, TODAY)).toBe(met);
  });
});
