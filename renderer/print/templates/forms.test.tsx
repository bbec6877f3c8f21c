import { expect, it } from 'vitest';
import { classroom, testDatabase } from '../../../main/db/testing';
import { markAllReturned } from '../../../main/forms/marks';
import { createForm } from '../../../main/forms/records';
import { provenDocument } from '../../../main/print/testing/proof';
import { linesOf } from '../../testing/paper';
import { formsTemplates } from './forms';

const { 'form-reminder': FormReminder, 'form-outstanding': FormOutstanding } = formsTemplates;

it('reminds one family, and lists for the teacher who still owes the form', () => {
  const db = testDatabase();
  const { yearId, sectionId, studentIds } = classroom(db);
  const dates = { sentDate: '2026-10-02', dueDate: '2026-10-16' };
  const send = (title: string, more = {}) =>
    createForm(db, { yearId, title, ...dates, sectionIds: [sectionId], note: 'Ask the office', ...more }).id;
  const trip = send('Zoo trip', { collectsMoney: true, needsSignature: true });
  const consent = send('Photo consent');

  const slip = (formId: string, studentId: string) =>
    linesOf(<FormReminder {...provenDocument(db, 'form-reminder', { formId, studentId })} />);
  const closing = 'If this has already come back, please let us know — it may have crossed with this note.';
  expect(slip(trip, studentIds[1])).toEqual([
    ...['Still to come back', 'Benny', 'Benjamin Brooks'],
    ...['Form|Zoo trip|', 'Sent home|2026-10-02|', 'Due back|2026-10-16|'],
    ...['Needs|A signature|', 'Amount|$0.00|', closing],
  ]);
  expect(slip(consent, studentIds[0]).slice(3)).toEqual([
    ...['Form|Photo consent|', 'Sent home|2026-10-02|', 'Due back|2026-10-16|', closing],
  ]);

  const list = (formId: string, more = {}) =>
    linesOf(<FormOutstanding {...provenDocument(db, 'form-outstanding', { formId, ...more })} />);
  const handling = 'Teacher’s list — the names of children who have not returned this.';
  expect(list(trip, { sectionId })).toEqual([
    ...['Still outstanding', 'Zoo trip · sent 2026-10-02 · due 2026-10-16 · Room 12', handling],
    ...['4 still to come back · $0.00 each', 'Name|On the register as||'],
    ...['Ana|Ana Alvarez||', 'Benny|Benjamin Brooks||', 'Chloe|Chloe Chen||', 'Dev|Dev Desai||'],
  ]);
  markAllReturned(db, consent);
  expect(list(consent).slice(1)).toEqual([
    ...['Photo consent · sent 2026-10-02 · due 2026-10-16', handling, 'Everyone has returned this one.'],
  ]);
});
