import { expect, it } from 'vitest';
import { mentionToken, WITHHELD_TEXT } from '#shared/behavior/peer-refs';
import { editFields } from '../../../main/behavior/corrections';
import { behaviorSummaryData, incidentReportData } from '../../../main/behavior/pages';
import { createEntry, voidEntry } from '../../../main/behavior/store';
import { classroom, testDatabase } from '../../../main/db/testing';
import { updateStudent } from '../../../main/roster/records';
import { linesOf } from '../../testing/paper';
import { BehaviorSummary, IncidentReport } from './behavior';

it('prints an incident in full, other children as initials, and withholds what names one', () => {
  const db = testDatabase();
  const { yearId, sectionId, studentIds } = classroom(db);
  const [ana, benny, chloe, dev] = studentIds;
  const { id, recorded_at } = createEntry(db, {
    yearId,
    sectionId,
    kind: 'incident',
    severity: 'office-referral',
    narrative: `Ana hit ${mentionToken(chloe)}.\nTwice.`,
    students: [
      { studentId: ana, involvementNote: 'Hit first.', parentContacted: true },
      { studentId: benny },
    ],
  });
  const report = (entryId: string) => linesOf(<IncidentReport {...incidentReportData(db, entryId)} />);
  editFields(db, id, { occurredAt: '2026-09-21T14:05:59' });
  const written = `${recorded_at.slice(0, 10)} at ${recorded_at.slice(11, 16)}`;
  expect(report(id)).toEqual([
    'Incident report',
    expect.stringMatching(/^Room 12 · printed /),
    'School records document',
    'Occurred|2026-09-21 at 14:05|',
    expect.stringContaining(`Written up|${written}`),
    'Category|Uncategorised|',
    'Severity|Office referral|',
    'Location|Not recorded|',
    'Class context|Room 12|',
    'Students involved',
    'Ana Alvarez · Benny Brooks',
    'What happened',
    'Ana hit C.C..',
    'Twice.',
    'Action taken',
    'Not recorded.',
    'Per-student detail',
    'Student|Involvement|Family contacted|',
    'Ana Alvarez|Hit first.|Yes|',
    'Benny Brooks|—|No|',
    expect.stringMatching(/^Official record\./),
  ]);

  const voided = (reason: string) => {
    const named = { narrative: 'Dev saw it', location: 'Beside Dev’s desk', acceptUnresolved: true };
    const entry = createEntry(db, { yearId, kind: 'incident', students: [{ studentId: ana }], ...named });
    voidEntry(db, entry.id, reason);
    return report(entry.id).join('\n');
  };
  expect(voided('It was Dev, not Ana')).toContain(
    `This entry was voided. Reason given: ${WITHHELD_TEXT}\nIt is`,
  );
  const page = voided('Not Ana');
  expect(page).toContain('Reason given: Not Ana\nIt is');
  expect(page).toContain(`What happened\n${WITHHELD_TEXT}\nAction taken\n${WITHHELD_TEXT}`);
  expect(page).toContain(`Ana Alvarez|${WITHHELD_TEXT}|No|`);
  expect(page).toContain(`Location|${WITHHELD_TEXT}|`);
  expect(page).not.toContain('Dev');
  expect(() => incidentReportData(db, dev)).toThrow('That entry no longer exists.');

  updateStudent(db, benny, { first_name: 'Ana', last_name: 'Alvarez', preferred_name: null });
  expect(report(id).filter((line) => line.includes('|Hit first.|'))).toEqual([
    expect.stringMatching(/^Ana Alvarez \([12]\)\|/),
  ]);
});

it('prints a child’s own part of each entry and nothing that was shared, the last day included', () => {
  const db = testDatabase();
  const { yearId, studentIds } = classroom(db);
  const [ana, benny, chloe] = studentIds;
  createEntry(db, {
    yearId,
    kind: 'incident',
    severity: 'minor',
    occurredAt: '2026-10-31T09:00:00',
    narrative: 'Ana and Benny argued.',
    students: [
      { studentId: ana, involvementNote: `Shouted at ${mentionToken(benny)}`, parentContacted: true },
      { studentId: benny, involvementNote: 'Walked away' },
    ],
  });
  createEntry(db, {
    yearId,
    kind: 'positive',
    occurredAt: '2026-10-01T08:00:00',
    students: [{ studentId: ana }],
  });
  const summary = (id: string, range?: { from: string; to: string }) =>
    linesOf(<BehaviorSummary {...behaviorSummaryData(db, id, yearId, range)} />);

  const lines = summary(ana, { from: '2026-10-01', to: '2026-10-31' });
  expect(lines).toEqual(
    expect.arrayContaining([
      'Behavior summary — Ana',
      'Entries in this period|2|',
      'Recognition and praise|1|',
      'Incidents|1|',
      'Uncategorised|2|',
      'Minor|1|',
      '2026-10-31 at 09:00|Incident · Minor||Shouted at B.B.|Yes|',
      '2026-10-01 at 08:00|Recognition||—|No|',
    ]),
  );
  expect(lines.join()).not.toMatch(/argued|Walked/);
  expect(summary(chloe)).toContain('No entries were recorded in this period.');
});

it.each([
  [IncidentReport, 'incident'],
  [BehaviorSummary, 'behavior'],
])('says so when there is nothing to print', (Template, what) => {
  expect(linesOf(<Template payload={{}} params={{}} />)).toEqual([
    `Nothing to print: no ${what} data was provided for this document.`,
  ]);
});
