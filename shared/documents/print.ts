import type { BehaviorTotals } from '../behavior/print';
import type { Trend } from '../gradebook/replies';

/** How often a child was there. No reasons and no dates. */
export interface AttendanceCountLine {
  /** The grading period, or "Year to date". */
  scope: string;
  taken: number;
  present: number;
  absent: number;
  tardy: number;
  /** "98.3", or null before the first taken day. */
  rate: string | null;
}

export interface FollowUpItem {
  title: string;
  due: string;
}

interface SubjectGrade {
  subject: string;
  scale: string;
  /** "A", or "91.5" on a scale without labels; null without a grade. */
  value: string | null;
  blank: boolean;
}

/** Where the child is now, and where that leads. */
export interface SubjectStanding extends SubjectGrade {
  trend: Trend | null;
}

export interface ReportedSubject extends SubjectGrade {
  /** The class. */
  section: string;
  /** `weight` is "33.3", or null for one that carried none. */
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

/** What each document of this feature is made of. */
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
      /** A `data:` address. */
      'ID-P': string | null;
      GRD: { subjects: SubjectStanding[] };
      ATT: AttendanceCountLine;
      'BEH-C': BehaviorCounts;
      'SUP-L': string[];
      'FAM-C': GuardianLine[];
      /** Who may not collect the child today, and nothing more. */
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
