import type { PaymentMethod } from './kinds';
import type { DateRange } from './replies';

/** Amounts as the ledger holds them, each beside its text. */
export type Labelled<Name extends string> = Record<`${Name}Cents`, number> & Record<`${Name}Label`, string>;

export interface PrintedStanding extends Labelled<'balance' | 'paid'> {
  settled: boolean;
}

/** One payment in an envelope. */
export interface DepositLine extends Labelled<'gross' | 'net'> {
  /** What was handed back before the money went down, below zero; no text when nothing was. */
  refundedCents: number;
  refundedLabel: string | null;
  method: PaymentMethod | null;
  checkNumber: string | null;
  date: string;
}

/** Entry i of each list is one child, or one payment. */
type Named = Record<'ID-GN' | 'ID-LN', string[]>;

/** Hours stand in it as text. */
interface PrintedWindow extends DateRange {
  label: string;
  target: string;
  done: string;
  remaining: string;
  percent: number;
  met: boolean;
}

export interface PrintedPdEntry {
  date: string;
  hours: string;
  category: string;
  provider: string | null;
  topic: string | null;
  hasCertificate: boolean;
}

export interface AdminDocuments {
  'money-collection': {
    payload: Named & {
      MNY: {
        amountCents: number;
        dueDate: string;
        rows: PrintedStanding[];
        totals: Labelled<'charged' | 'collected' | 'outstanding'> & {
          outstandingStudents: number;
          settledStudents: number;
        };
      };
    };
    params: { collectionName: string; sectionName: string; generatedOn: string; handling: string };
  };
  'deposit-record': {
    payload: Named & {
      MNY: Labelled<'total'> & {
        depositedOn: string;
        lines: DepositLine[];
        cashCount: number;
        checkCount: number;
      };
    };
    params: { note: string | null; generatedOn: string; handling: string };
  };
  'pd-log': {
    payload: Record<never, never>;
    params: {
      teacherName: string;
      schoolName: string;
      /** Both null for the whole record. */
      from: string | null;
      to: string | null;
      totalHours: string;
      byYear: { label: string; hours: string }[];
      windows: PrintedWindow[];
      categories: { category: string; hours: string; entries: number }[];
      entries: PrintedPdEntry[];
      generatedOn: string;
    };
  };
}
