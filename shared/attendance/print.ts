import type { AttendanceTally } from './tally';

interface Range {
  fromDate: string;
  toDate: string;
  generatedOn: string;
}

/** The data of the printed attendance documents. `reason` is a text for people: "Medical appointment", not "medical". */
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
