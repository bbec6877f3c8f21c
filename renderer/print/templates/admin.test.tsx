import { expect, it } from 'vitest';
import { markDeposited } from '../../../main/admin/deposits';
import { addEntry } from '../../../main/admin/ledger';
import { createCollection } from '../../../main/admin/opening-charges';
import { createWindow, addEntry as logHours } from '../../../main/admin/pd';
import { classroom, testDatabase } from '../../../main/db/testing';
import { provenDocument } from '../../../main/print/testing/proof';
import { writeSetting } from '../../../main/settings';
import { linesOf } from '../../testing/paper';
import { adminTemplates } from './admin';

const {
  'money-collection': MoneyCollection,
  'deposit-record': DepositRecord,
  'pd-log': PdLog,
} = adminTemplates;

it('shows where a collection stands, and what lay in an envelope whatever came later', () => {
  const db = testDatabase();
  const { yearId, sectionId, studentIds } = classroom(db);
  const trip = { yearId, name: 'Zoo trip', dueDate: '2026-10-20', amountCents: 1500, note: 'Ask the office' };
  const { id: collectionId } = createCollection(db, { ...trip, sectionIds: [sectionId] });
  const [ana, benny] = studentIds;
  const line = { collectionId, date: '2026-10-05' };
  const pay = (studentId: string, amountCents: number, checkNumber?: string) =>
    addEntry(db, {
      ...{ ...line, studentId, kind: 'payment', amountCents },
      ...(checkNumber ? { method: 'check', checkNumber } : { method: 'cash' }),
    }).id;
  const back = (amountCents: number, refundsPaymentId: string) =>
    addEntry(db, { ...line, studentId: benny, kind: 'refund', amountCents, refundsPaymentId, reason: 'x' });

  const first = pay(benny, 2500);
  pay(benny, 500);
  back(400, first);
  pay(ana, 1000, '118');
  const depositId = markDeposited(db, { collectionId, depositedOn: '2026-10-06', note: 'Bus' })?.id ?? '';
  back(100, first);

  const standing = provenDocument(db, 'money-collection', { collectionId, sectionId });
  expect(linesOf(<MoneyCollection {...standing} />)).toEqual([
    'Zoo trip',
    expect.stringMatching(/^Due 2026-10-20 · Room 12 · printed /),
    'Teacher’s own record of where a collection stands.',
    '$35.00 collected of $60.00 · $35.00 outstanding from 3 children · 1 settled',
    'Name|On the register as|Paid|Still owing|',
    'Ana|Ana Alvarez|$10.00|$5.00|',
    'Benny|Benjamin Brooks|$25.00|—|',
    'Chloe|Chloe Chen|$0.00|$15.00|',
    'Dev|Dev Desai|$0.00|$15.00|',
  ]);
  const envelope = linesOf(<DepositRecord {...provenDocument(db, 'deposit-record', { depositId })} />);
  expect(envelope.slice(2, 4)).toEqual(['Bus', '$36.00 — 2 cash, 1 check']);
  expect(envelope.slice(4, 9).toSorted()).toEqual([
    'Ana|Ana Alvarez|$10.00|check #118|—|$10.00|',
    'Benny|Benjamin Brooks|$25.00|cash|-$4.00|$21.00|',
    'Benny|Benjamin Brooks|$5.00|cash|—|$5.00|',
    'Name|On the register as|Taken|Method|Refunded|In the envelope|',
    'Total in this envelope|$36.00|',
  ]);
  expect(() => provenDocument(db, 'deposit-record', { depositId: 'gone' })).toThrow(
    'That deposit record no longer exists.',
  );
});

it('prints the hours of a range, and years and windows whole', () => {
  const db = testDatabase();
  classroom(db);
  writeSetting(db, 'teacher.name', 'Ms. Okonkwo');
  const course = { category: 'Course', provider: 'Red Cross', topic: 'First aid', note: 'Bring lunch' };
  logHours(db, { ...course, date: '2026-10-01', hoursHundredths: 650 });
  logHours(db, { category: 'Course', date: '2026-11-01', hoursHundredths: 100 });
  createWindow(db, { label: '90 hours', from: '2026-09-01', to: '2030-06-30', targetHundredths: 9000 });
  const log = (range: object) => linesOf(<PdLog {...provenDocument(db, 'pd-log', range)} />);

  expect(log({ from: '2026-10-01', to: '2026-10-31' })).toEqual([
    'Professional development',
    expect.stringMatching(/^Ms. Okonkwo · 2026-10-01 to 2026-10-31 · printed /),
    '6.5 hours',
    'Against the requirement',
    'Window|Dates|Done|Target|Still to do|',
    '90 hours|2026-09-01 – 2030-06-30|7.5|90|82.5|',
    'By school year',
    '2026–27 — 7.5 hours',
    'By category',
    'Course — 6.5 hours over 1 entry',
    'Entries',
    'Date|Hours|Category|Provider|Topic|Certificate|',
    '2026-10-01|6.5|Course|Red Cross|First aid||',
  ]);
  expect(log({}).at(-1)).toContain('2026-10-01');
  expect(linesOf(<PdLog payload={{}} params={{}} />)).toContain('Nothing recorded in this range.');
});
