import type { BehaviorKind, BehaviorSeverity } from './kinds';
import type { PatternCounts } from './patterns';

interface Made {
  generatedOn: string;
  sectionName: string;
}

/** The data of each document. In its texts, references to other children are already replaced. */
export interface BehaviorDocuments {
  'incident-report': {
    /** `ID-GN` and `ID-LN` are the names of the children involved. */
    payload: { 'ID-GN': string[]; 'ID-LN': string[]; INC: IncidentRecord };
    params: Made;
  };
  'behavior-summary': {
    payload: {
      'ID-GN': string;
      'ID-LN': string;
      'BEH-C': BehaviorTotals;
      'BEH-D': { entries: OwnPart[] };
    };
    params: Made;
  };
}

export interface IncidentRecord {
  occurredAt: string;
  recordedAt: string;
  loggedLater: string | undefined;
  category: string;
  severity: BehaviorSeverity | null;
  location: string | null;
  sectionContext: string;
  voided: boolean;
  voidReason: string | null;
  narrative: string;
  actionTaken: string;
  involvement: { studentName: string; note: string; parentContacted: boolean }[];
}

export interface BehaviorTotals extends Pick<PatternCounts, 'total' | 'byCategory' | 'bySeverity'> {
  incidents: number;
  positives: number;
}

/** What an entry says about one child only. */
export interface OwnPart {
  occurredAt: string;
  kind: BehaviorKind;
  category: string;
  severity: BehaviorSeverity | null;
  location: string | null;
  involvementNote: string;
  parentContacted: boolean;
}
