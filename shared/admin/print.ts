import type { PaymentMethod } from './kinds';
import type { DateRange } from './replies';

/** Each amount twice: in cents, and as text such as "$15.00". */
export type Labelled<Name extends string> = Record<`${Name}Cents`, number> & Record<`${Name}Label`, string>;

export interface PrintedStanding extends Labelled<'balance' | 'paid'> {
  settled: boolean;
}

/** One payment in a deposit. */
export interface DepositLine extends Labelled<'gross' | 'net'> {
  /** What was refunded before the deposit, as a negative number. */
  refundedCents: number;
  /** Null if nothing was refunded. */
  refundedLabel: string | null;
  method: PaymentMethod | null;
  checkNumber: string | null;
  date: string;
}

/** The goes-by names and the legal names in a table. Entry i of each list belongs to row i. */
type Named = Record<'ID-GN' | 'ID-LN', string[]>;

/** `target`, `done` and `remaining` are hours as text. */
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
      /** `from` and `to` are null if the log covers all dates. */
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
