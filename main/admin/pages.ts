import { formatHours } from '#shared/admin/pd';
import type { Labelled } from '#shared/admin/print';
import type { DocumentData } from '#shared/print/templates';
import { legalName } from '#shared/roster/names';
import { formatCents } from '#shared/text/money';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { namesInYear, studentNames } from '../roster';
import { stringSetting } from '../settings';
import { requireCollection } from './collections';
import { readDeposit } from './deposits';
import { MoneyError } from './error';
import { standingsAndTotals } from './ledger';
import { listEntries, rangeOf, summary } from './pd';

/** The data of three printed pages: a collection, a deposit, and the log of professional development. */

const labelled = <Name extends string>(name: Name, cents: number) =>
  ({ [`${name}Cents`]: cents, [`${name}Label`]: formatCents(cents) }) as Labelled<Name>;

/** Returns two columns for the printed page: the children's names in class (`ID-GN`) and their legal names (`ID-LN`). */
function namesOf(db: Db, yearId: string, lines: { studentId: string }[]) {
  const ids = lines.map(({ studentId }) => studentId);
  const students = studentNames(db, ids);
  return {
    'ID-GN': ids.map(namesInYear(db, yearId, ids)),
    'ID-LN': ids.map((studentId) => {
      const student = students.get(studentId);
      return student ? legalName(student) : '';
    }),
  };
}

export function collectionData(
  db: Db,
  collectionId: string,
  { asOf, sectionId }: { asOf?: string; sectionId?: string } = {},
): DocumentData<'money-collection'> {
  const { yearId, name, amountCents, dueDate } = requireCollection(db, collectionId);
  const { standings, totals } = standingsAndTotals(db, collectionId, asOf);
  return {
    payload: {
      ...namesOf(db, yearId, standings),
      MNY: {
        ...{ amountCents, dueDate },
        rows: standings.map(({ balanceCents, paidCents }) => ({
          ...labelled('balance', balanceCents),
          ...labelled('paid', paidCents),
          settled: balanceCents <= 0,
        })),
        totals: {
          ...labelled('charged', totals.chargedCents),
          ...labelled('collected', totals.collectedCents),
          ...labelled('outstanding', totals.outstandingCents),
          outstandingStudents: totals.outstandingStudents,
          settledStudents: totals.settledStudents,
        },
      },
    },
    params: {
      collectionName: name,
      sectionName: sectionId ? sectionName(db, sectionId) : '',
      generatedOn: todayIso(),
      handling: 'Teacher’s own record of where a collection stands.',
    },
  };
}

/** Uses only what was stored with the deposit, so that a reprint years later shows the same payments. */
export function depositData(db: Db, depositId: string): DocumentData<'deposit-record'> {
  const deposit = readDeposit(db, depositId);
  if (!deposit) throw new MoneyError('That deposit record no longer exists.');
  const { yearId, depositedOn, totalCents, note, items } = deposit;
  const payments = items.filter(({ role }) => role === 'payment');
  const lines = payments.map(({ entryId, netCents: gross, method, checkNumber, date }) => {
    const refunded = items.reduce(
      (sum, item) => sum + (item.refundsPaymentId === entryId ? item.netCents : 0),
      0,
    );
    return {
      ...labelled('gross', gross),
      refundedCents: refunded,
      refundedLabel: refunded === 0 ? null : formatCents(refunded),
      ...labelled('net', gross + refunded),
      ...{ method, checkNumber, date },
    };
  });
  const countOf = (wanted: string) => payments.filter(({ method }) => method === wanted).length;
  return {
    payload: {
      ...namesOf(db, yearId, payments),
      MNY: {
        ...{ depositedOn, lines },
        ...labelled('total', totalCents),
        cashCount: countOf('cash'),
        checkCount: countOf('check'),
      },
    },
    params: {
      note,
      generatedOn: todayIso(),
      handling:
        'Physical money only — cash and checks. Anything paid online is on the balance and not in this envelope.',
    },
  };
}

export function pdLogData(db: Db, asked: { from?: string; to?: string } = {}): DocumentData<'pd-log'> {
  const range = rangeOf(asked);
  const { byYear, windows, categories, totalHundredths } = summary(db, range);
  return {
    payload: {},
    params: {
      teacherName: stringSetting('teacher.name', db) ?? '',
      schoolName: stringSetting('school.name', db) ?? '',
      from: range?.from ?? null,
      to: range?.to ?? null,
      totalHours: formatHours(totalHundredths),
      byYear: byYear.flatMap(({ label, hoursHundredths }) =>
        hoursHundredths > 0 ? { label, hours: formatHours(hoursHundredths) } : [],
      ),
      windows: windows.map(({ label, from, to, percent, met, ...hours }) => ({
        ...{ label, from, to, percent, met },
        target: formatHours(hours.targetHundredths),
        done: formatHours(hours.doneHundredths),
        remaining: formatHours(hours.remainingHundredths),
      })),
      categories: categories.map(({ category, hoursHundredths, entries }) => ({
        ...{ category, entries },
        hours: formatHours(hoursHundredths),
      })),
      entries: listEntries(db, range).map(
        ({ date, hoursHundredths, category, provider, topic, attachmentId }) => ({
          ...{ date, category, provider, topic },
          hours: formatHours(hoursHundredths),
          hasCertificate: attachmentId !== null,
        }),
      ),
      generatedOn: todayIso(),
    },
  };
}
