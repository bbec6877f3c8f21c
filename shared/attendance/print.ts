import type { AttendanceTally } from './tally';

interface Range {
  fromDate: string;
  toDate: string;
  generatedOn: string;
}

/** What the printed documents of attendance are made of. Reasons are the words that people read. */
export interface AttendanceDocuments {
  'attendance-letter': {
    payload: { 'ID-GN': string; 'ID-LN': string; 'ID-S': string; ATT: AttendanceLetter };
    params: Range & { sectionName: string; periodLabel: string };
  };
  'attendance-summary': {
    payload: {
      'ID-GN': string[];
      'ID-LN': string[];
      'ID-S': string[];
      ATT: { rows: AttendanceSummaryRow[] };
    };
    params: Range & { sectionName: string; periodLabel: string };
  };
}

type Totals = Omit<AttendanceTally, 'outIntervals'>;

export interface AttendanceLetter {
  absences: LetterAbsence[];
  tardies: LetterTardy[];
  totals: Totals;
  rate: string | null;
}

export interface LetterAbsence {
  date: string;
  reason: string;
  excused: boolean;
}

export interface LetterTardy extends LetterAbsence {
  arrival: string;
}

export interface AttendanceSummaryRow extends Totals {
  goesBy: string;
  legalName: string;
  schoolId: string;
  rate: string | null;
}
