import { describe, expect, it } from 'vitest';
import type { Channel } from '../channels';
import type { Payload } from '../contract';
import { validateIpc } from '../validate';

const PASSES = undefined;

function complaint(channel: Channel, payload: unknown): string | undefined {
  try {
    validateIpc(channel, payload);
    return PASSES;
  } catch (error) {
    return (error as Error).message.replace(`IPC ${channel}: `, '');
  }
}

/** Tests a payload that passes, and then the complaint about each changed copy of it. `undefined` removes a field. */
function expectThat<C extends Channel>(
  channel: C,
  valid: Payload<C>,
  others: [change: Record<string, unknown>, expected: string | undefined][],
): void {
  describe(channel, () => {
    it('lets a sound payload pass', () => expect(complaint(channel, valid)).toBe(PASSES));
    for (const [change, expected] of others) {
      it(expected ?? `lets another ${Object.keys(change).join(' and ')} pass`, () => {
        const fields = Object.entries({ ...(valid as object), ...change });
        const payload = Object.fromEntries(fields.filter(([, value]) => value !== undefined));
        expect(complaint(channel, payload)).toBe(expected);
      });
    }
  });
}

const ids = (count: number) => Array.from({ length: count }, (_, i) => `id-${i}`);

expectThat('firstrun:create', { passphrase: 'copper window g' }, [
  [{ passphrase: 'copper window  ' }, 'recovery passphrase must be at least 15 characters'],
  [{ passphrase: ' Amber violin  tulip meadow' }, 'recovery passphrase must not be the example'],
  [{ passphrase: 'x'.repeat(513) }, '"passphrase" is too long'],
  [{ dataDirOverride: '/tmp' }, 'unexpected field(s): dataDirOverride'],
]);

expectThat('settings:write', { key: 'app.theme', value: null }, [
  [{ key: 'App.theme' }, 'setting key must be a dotted identifier'],
  [{ value: undefined }, '"value" is required'],
  [{ value: () => 1 }, '"value" is not serializable'],
  [{ value: 'x'.repeat(63_998) }, PASSES],
  [{ value: 'x'.repeat(63_999) }, '"value" is too large'],
]);

expectThat('restore:apply', { archivePath: '/a', confirmed: true }, [
  [{ confirmed: false }, 'restore must be explicitly confirmed'],
  [{ confirmed: undefined }, '"confirmed" must be a boolean'],
]);

expectThat('print:template', { templateId: 'job-board', params: { sectionId: 'a', week: '12' } }, [
  [{ templateId: 'Job_board' }, 'templateId must be lowercase kebab-case'],
  [{ params: { week: 'x', colour: 'red' } }, 'unexpected param(s): colour'],
  [{ params: { columns: 3, week: 'x' } }, 'param "columns" must be a short string id'],
  [{ params: { week: '1000' } }, 'param "week" must be a week number'],
  [{ destination: 'print', savePath: '/a' }, '"savePath" only means anything for a save'],
  [{ destination: 'save', savePath: '/a' }, PASSES],
  [{ destination: null }, 'destination must be preview, print, or save'],
]);

expectThat('student:create', { first_name: 'Ana', date_of_birth: 'in May' }, [
  [{ first_name: '  ' }, 'a student needs at least a first name'],
  [{ notes_to_self: 'x'.repeat(8000) }, PASSES],
  [{ last_name: null }, '"last_name" must be a string'],
]);

expectThat('student:update', { studentId: 'a', changes: { preferred_name: null } }, [
  [{ changes: { gender: 'f', active: 0 } }, 'unexpected field(s): active'],
  [{ changes: [] }, '"changes" must be an object'],
]);

expectThat(
  'import:commit',
  { yearId: 'a', sourceKind: 'csv', joinDate: '2026-09-01', totalRows: 0, candidates: [] },
  [
    [{ candidates: Array(2001).fill(0) }, 'that is more rows than Orvane will import at once'],
    [{ candidates: [{ first_name: '', any: 1 }, {}] }, 'each candidate needs a first_name'],
    [{ totalRows: 1.5 }, '"totalRows" must be a non-negative integer'],
  ],
);

expectThat(
  'merge:apply',
  { survivorId: 'a', mergedId: 'b', confirmed: true, overrides: { gender: 'merged' } },
  [
    [{ confirmed: false, overrides: null }, 'a merge must be explicitly confirmed'],
    [{ overrides: { age: 'merged' } }, 'cannot override unknown field "age"'],
    [{ overrides: { gender: 'both' } }, 'override for "gender" must be survivor or merged'],
  ],
);

const cell = { assignmentId: 'a', studentId: 'b' };
expectThat('grade:set-scores', { scores: [{ ...cell, earned: 0, status: null, late: true }, cell] }, [
  [
    { scores: [{ ...cell, earned: 850, status: 'missing' }] },
    'a cell holds either points or a status, not both',
  ],
  [{ scores: [cell, { ...cell, earned: 85.5 }] }, '"earned" must be an integer number of hundredths'],
  [{ scores: [{ ...cell, status: 'Missing' }] }, 'status must be missing, excused, or not-assessed'],
  [{ scores: [{ ...cell, late: null }] }, '"late" must be a boolean'],
  [{ scores: [{ studentId: 'b' }] }, 'assignmentId and studentId are required'],
  [{ scores: Array(5001).fill(0) }, 'too many cells in one write'],
]);

const noAnswers = { classes: [], students: [], exams: [], useFile: [] };
expectThat('exam-import:preview', { token: 't', decisions: noAnswers }, [
  [{ decisions: { ...noAnswers, classes: Array(51).fill({}) } }, 'too many answers in "classes"'],
  [{ decisions: { ...noAnswers, classes: [{}, 1] } }, 'each of "classes" must be an object'],
  [{ decisions: { ...noAnswers, classes: [{ examClassId: 'a-1' }] } }, '"sectionId" must be an id or null'],
  [{ decisions: { ...noAnswers, exams: [{ examId: 'a_1' }] } }, '"examId" must be an exam-software id'],
  [
    { decisions: { ...noAnswers, useFile: [{ examId: 'a', what: 'name', examStudentId: 'b' }] } },
    '"examStudentId" belongs only to a score',
  ],
  [
    { decisions: { ...noAnswers, useFile: [{ examId: 'a', what: 'score' }] } },
    '"examStudentId" must be an exam-software id',
  ],
]);

const mark = { studentId: 'a', sectionId: 'b', yearId: 'c', date: '2026-09-01', status: 'absent' } as const;
expectThat('attendance:mark-many', { marks: [{ ...mark, arrival: null }] }, [
  [{ marks: [{ ...mark, arrival: '08:05' }] }, 'an absent student has no arrival time'],
  [{ marks: [{ ...mark, arrival: '8:05' }] }, '"arrival" must be a time like 09:15'],
  [{ marks: [{ ...mark, status: 'present', arrival: '08:05' }] }, PASSES],
]);

expectThat('attendance:summary', { yearId: 'a', studentId: 'b' }, [
  [{ studentId: '', sectionId: '' }, 'needs either a sectionId or a studentId'],
]);

expectThat('attendance:set-mapping', { mapping: { illness: true } }, [
  [{ mapping: { late: true } }, 'unknown reason "late"'],
  [{ mapping: { illness: 1 } }, '"illness" must map to true or false'],
]);

const entry = { yearId: 'a', kind: 'incident', students: [{ studentId: 'b' }] } as const;
expectThat('behavior:create', { entry: { ...entry, students: [{ studentId: 'b' }], severity: null } }, [
  [{ entry: { ...entry, students: undefined } }, 'an entry needs at least one student'],
  [{ entry: { ...entry, students: [{ studentId: 'b', summary: '' }] } }, 'unexpected field(s): summary'],
]);

expectThat('schedule:create-cycle', { yearId: 'a', kind: 'rotating', anchorDate: '2026-09-01' }, [
  [{ anchorDate: undefined }, '"anchorDate" must be a string'],
  [{ kind: 'weekly', anchorDate: null }, 'a weekly cycle takes no anchor date'],
  [{ labels: [] }, 'a cycle runs between 1 and 6 days'],
  [{ labels: ['A', ' '] }, 'each cycle-day label must be a short non-empty string'],
]);

expectThat('schedule:add-event', { yearId: 'a', date: '2026-09-01', kind: 'assembly', title: 'Choir' }, [
  [{ startTime: '09:00', endTime: null }, 'an event has both times or neither'],
  [{ startTime: '09:00', endTime: '09:00' }, PASSES],
  [{ startTime: '10:00', endTime: '09:00' }, 'an event cannot end before it starts'],
]);

expectThat('schedule:range', { yearId: 'a', from: '2026-09-01', to: '2026-11-02' }, [
  [{ to: '2026-11-03' }, 'a range covers at most 62 days'],
  [{ to: '2026-08-31' }, '"from" must not be after "to"'],
]);

expectThat('pullout:week', { yearId: 'a', from: '2026-09-01', to: '2026-11-02' }, [
  [{ to: '9999-12-31' }, 'a range covers at most 62 days'],
]);

expectThat(
  'groups:generate',
  { yearId: 'a', sectionId: 'b', date: '2026-09-01', mode: 'random', groupSize: 4 },
  [
    [{ groupSize: null, groupCount: 6 }, PASSES],
    [{ groupCount: 4 }, 'choose a group size or a number of groups, not both'],
    [{ groupSize: 0 }, '"groupSize" must be a whole number of students, 1..200'],
    [{ mode: 'balanced' }, 'balanced groups need the subject whose tags balance them'],
  ],
);

expectThat('jobs:history', { sectionId: 'a', studentId: 'b', fromWeek: 3, toWeek: 3 }, [
  [{ fromWeek: undefined }, 'a week range needs both ends or neither'],
  [{ fromWeek: null }, '"fromWeek" must be a week of the school year, 0..60'],
  [{ toWeek: 2 }, '"fromWeek" must not be after "toWeek"'],
  [{ fromWeek: undefined, toWeek: undefined }, PASSES],
]);

expectThat('seating:override', { chartId: 'a', kind: 'keep-apart', studentA: 'b', studentB: 'c' }, [
  [{ studentB: null }, 'a keep-apart or keep-together override names two students'],
  [{ kind: 'needs-front' }, 'a seating-need override names one student'],
  [{ kind: 'needs-front', studentB: null }, PASSES],
]);

expectThat('projector:send', { surface: 'timer', title: 'Reading' }, [
  [
    { surface: 'health' },
    '"surface" must be one of blank, timer, now-next, rotation-board, groups, job-board, picker',
  ],
  [{ title: 'x'.repeat(256_000) }, 'frame is too large'],
]);

expectThat(
  'files:attach',
  { scope: { kind: 'section', sectionId: 'a' }, name: 'Plan.pdf', bytes: new Uint8Array() },
  [
    [{ bytes: [1, 2] }, '"bytes" must be a byte array'],
    [{ scope: { kind: 'section', sectionId: 'a', studentIds: [] } }, 'unexpected field(s): studentIds'],
    [{ scope: { kind: 'student' } }, 'choose at least one student to file this under'],
    [{ scope: { kind: 'class' } }, '"scope.kind" must be student, section or year'],
    [{ tags: null }, '"tags" must be an array'],
  ],
);

expectThat('support:add-designation', { studentId: 'a', yearId: 'b', kind: 'rti', rtiTier: 3 }, [
  [{ rtiTier: '3' }, 'an RTI designation needs a tier of 1, 2 or 3'],
  [{ kind: 'other', label: ' ' }, 'an "other" designation needs a label'],
  [{ kind: 'ell', rtiTier: undefined }, PASSES],
]);

const service = {
  yearId: 'a',
  studentId: 'b',
  kind: 'speech',
  start: '09:00',
  end: '09:30',
  weekdays: [2],
} as const;
expectThat('pullout:add-service', { ...service, weekdays: [2] }, [
  [{ kind: 'other' }, 'an "other" service needs a label'],
  [{ end: '09:00' }, 'a service must end after it starts'],
  [{ weekdays: [7] }, 'each weekday must be 0 (Sunday) to 6 (Saturday)'],
  [{ weekdays: undefined, cycleDayIds: [] }, 'a service needs at least one day'],
  [
    { cycleDayIds: ['x'] },
    'a service runs on weekdays or on cycle days, not both — record a mixed schedule as two services',
  ],
]);

expectThat(
  'pullout:add-exception',
  { yearId: 'a', serviceId: 'b', kind: 'move', onDate: '2026-09-01', newStart: '10:30' },
  [
    [{ groupId: null }, 'an exception belongs to one service or one group'],
    [{ newStart: null, newDate: null }, 'a move needs a new date or a new time'],
    [{ kind: 'cancel', onDate: undefined }, '"onDate" must be a string'],
    [{ kind: 'pause', fromDate: '2026-09-01', untilDate: '2026-09-01' }, 'a pause must end after it starts'],
    [{ kind: 'alternate', anchorDate: '2026-09-01', parity: null }, '"parity" must be 0 or 1'],
  ],
);

expectThat('sub:build-packet', { sectionId: 'a', yearId: 'b', destination: 'preview' }, [
  [{ destination: 'save', saveDir: ' ' }, 'a save run needs a folder'],
  [{ destination: 'print', saveDir: '/a' }, '"saveDir" belongs only to a save run'],
  [{ destination: 'print' }, 'a print run needs the printer’s name'],
  [{ deviceName: 'Laser' }, '"deviceName" belongs only to a print run'],
]);

const batch = { templateId: 'report-card', sectionId: 'a', yearId: 'b', saveToStudentFile: false } as const;
expectThat('documents:batch', { ...batch, output: 'combined', delivery: 'print', deviceName: ' ' }, [
  [{ output: 'per-student' }, 'a print run needs the printer’s name'],
  [{ delivery: 'save' }, '"deviceName" belongs only to a print run'],
  [{ delivery: 'save', deviceName: undefined, saveDir: '/a' }, 'a combined run saves one file, not a folder'],
  [
    { delivery: 'save', deviceName: undefined, output: 'per-student' },
    'saving one file per student needs a folder',
  ],
  [
    { saveToStudentFile: true },
    'a combined PDF cannot be saved to a student file — choose one file per student',
  ],
]);

expectThat('forms:batch-reminders', { formId: 'a', output: 'combined', delivery: 'print' }, [
  [{ deviceName: 'Laser' }, 'unexpected field(s): deviceName'],
  [{ output: 'per-student' }, 'a print run needs the printer’s name'],
]);

expectThat('documents:binder-freshness', { document: 'support-card', studentId: 'a', yearId: 'b' }, [
  [{ sectionId: 'c' }, 'a support card is scoped to a student'],
  [{ document: 'pullout-sub' }, 'a pull-out schedule is scoped to a section'],
  [{ studentId: undefined }, '"studentId" must be a string'],
]);

const slot = { weekday: 0, week: null, method: 'bus' } as const;
expectThat('family:set-pattern', { studentId: 'a', yearId: 'b', kind: 'uniform', slots: [slot] }, [
  [{ kind: 'alternating' }, 'an alternating pattern needs the date week A starts'],
  [{ slots: [{ ...slot, weekday: 6 }] }, '"weekday" must be 0 (every day) or 1..5'],
  [{ slots: Array(21).fill(slot) }, 'too many dismissal slots'],
  [{ days: 5 }, 'unexpected field(s): days'],
]);

const contact = {
  yearId: 'a',
  studentIds: ['b'],
  method: 'call',
  direction: 'out',
  tone: 'neutral',
} as const;
expectThat(
  'family:log-contact',
  { ...contact, studentIds: ['b'], perStudent: { c: { topics: ['health'] } } },
  [
    [{ studentIds: [] }, 'a contact entry needs at least one student'],
    [{ studentIds: ids(51) }, 'too many students'],
    [{ perStudent: { ['x'.repeat(65)]: {} } }, 'student id is too long'],
    [{ perStudent: { b: { recipientIds: ids(51) } } }, '"recipientIds" is too long'],
    [
      { perStudent: { b: { topics: ['sport'] } } },
      'each topic must be one of academic, behavior, positive, logistics, health, attendance, conference',
    ],
  ],
);

expectThat('family:sheet-freshness', { studentId: 'a', yearId: 'b' }, [
  [{ sectionId: 'c' }, 'name exactly one of "studentId" or "sectionId"'],
  [{ studentId: undefined, sectionId: null }, '"sectionId" must be a string'],
]);

expectThat(
  'forms:create',
  { yearId: 'a', title: 'Zoo', sentDate: '2026-09-02', dueDate: '2026-09-02', sectionIds: ['a'] },
  [
    [{ dueDate: '2026-09-01' }, 'a form cannot be due before it goes home'],
    [{ sectionIds: [] }, 'a form has to go to at least one class'],
    [{ amountCents: -1 }, '"amountCents" must be a whole number of cents'],
  ],
);

expectThat('todo:for-insights', { occurrenceKeys: [] }, [
  [{ occurrenceKeys: ['a', 'b', 'c', ''] }, 'occurrenceKeys[3] must be a short string'],
]);

expectThat('pd:entries', {}, [
  [{ from: '2026-09-01' }, '"to" must be a string'],
  [{ to: '2026-09-01' }, '"from" must be a string'],
]);

expectThat(
  'money:add-entry',
  { collectionId: 'a', studentId: 'b', kind: 'adjustment', amountCents: -500, date: '2026-09-01' },
  [
    [{ amountCents: 2 ** 53 }, '"amountCents" must be a whole number of cents'],
    [{ method: 'card' }, '"method" must be cash, check or online'],
  ],
);
