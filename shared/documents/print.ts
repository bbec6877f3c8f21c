import type { BehaviorTotals } from '../behavior/print';
import type { Trend } from '../gradebook/replies';

/** On how many days a child was present, absent or late. Contains no reasons and no dates. */
export interface AttendanceCountLine {
  /** The grading period, or "Year to date". */
  scope: string;
  taken: number;
  present: number;
  absent: number;
  tardy: number;
  /** "98.3", or null if no attendance has been taken yet. */
  rate: string | null;
}

export interface FollowUpItem {
  title: string;
  due: string;
}

interface SubjectGrade {
  subject: string;
  scale: string;
  /** "A", or "91.5" on a scale without labels. Null if there is no grade. */
  value: string | null;
  blank: boolean;
}

/** The current grade, and whether the grades are rising or falling. */
export interface SubjectStanding extends SubjectGrade {
  trend: Trend | null;
}

export interface ReportedSubject extends SubjectGrade {
  /** The name of the class. */
  section: string;
  /** `weight` is a percentage such as "33.3", or null if the category carried no weight. */
  categories: { name: string; weight: string | null; value: string | null }[];
}

export interface GuardianLine {
  name: string;
  relationship: string | null;
  phone: string | null;
  email: string | null;
  language: string | null;
}

interface Context {
  sectionName: string;
  periodLabel: string;
  generatedOn: string;
}

export type BehaviorCounts = Pick<BehaviorTotals, 'total' | 'byCategory' | 'incidents' | 'positives'>;

type GoesBy = { goesBy: string }[];
type LegalName = { legalName: string }[];

interface RosterMerge<Payload extends object> {
  payload: Payload;
  params: { sectionName: string; generatedOn: string; asOf: string; columns?: string };
}

/** The data of each document. */
export interface DocumentsDocuments {
  'report-card': {
    payload: {
      'ID-GN': string;
      'ID-LN': string;
      GRD: { subjects: ReportedSubject[] };
      ATT: AttendanceCountLine;
      CMT: string | null;
    };
    params: Context & { correctedCopyLine: string | null };
  };
  'progress-report': {
    payload: {
      'ID-GN': string;
      'ID-LN': string;
      GRD: { subjects: SubjectGrade[] };
      ATT: AttendanceCountLine;
      'BEH-C': BehaviorCounts;
      MISS: { subject: string; assignment: string; due: string }[];
      CMT: string | null;
    };
    params: Context;
  };
  'student-one-pager': {
    payload: {
      'ID-GN': string;
      'ID-LN': string;
      /** The photo of the child, as a `data:` URL. */
      'ID-P': string | null;
      GRD: { subjects: SubjectStanding[] };
      ATT: AttendanceCountLine;
      'BEH-C': BehaviorCounts;
      'SUP-L': string[];
      'FAM-C': GuardianLine[];
      /** The names of the adults who may not collect the child today, without any reason. */
      'FAM-PB': string[];
      OBS: { notedOn: string; body: string }[];
      FUP: FollowUpItem[];
    };
    params: Context & { handling: string };
  };
  certificate: {
    payload: { 'ID-GN': GoesBy; CRT: { title: string; reason: string; date: string }[] };
    params: Pick<Context, 'sectionName' | 'generatedOn'>;
  };
  'roster-merge-nametag': RosterMerge<{ 'ID-GN': GoesBy }>;
  'roster-merge-deskplate': RosterMerge<{ 'ID-GN': GoesBy }>;
  'roster-merge-label': RosterMerge<{ 'ID-GN': GoesBy; 'ID-LN': LegalName }>;
  'roster-merge-checklist': RosterMerge<{ 'ID-GN': GoesBy; 'ID-LN': LegalName }>;
  'roster-merge-birthday': RosterMerge<{ 'ID-GN': GoesBy; 'ID-B': { monthDay: string | null }[] }>;
}
