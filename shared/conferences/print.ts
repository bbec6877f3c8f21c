import type { AttendanceCountLine, BehaviorCounts, FollowUpItem, SubjectStanding } from '../documents/print';
import type { RecentContact } from '../family/print';
import type { NamedChild } from '../roster/print';
import type { Slot } from './grid';
import type { AppointmentStatus, InterpreterState, Modality } from './kinds';
import type { Prep } from './replies';

/** When, how and where one conference happens. */
export interface SlotFields {
  date: string | null;
  start: string | null;
  end: string | null;
  modality: Modality;
  modalityLabel: string;
  location: string | null;
  /** Null if no interpreter is needed. */
  interpreter: { state: InterpreterState; language: string | null } | null;
  status: AppointmentStatus;
}

/** The teacher's notes for the conference. */
type TalkAbout = Pick<Prep, 'strengths' | 'concerns' | 'goals' | 'discussionPoints'>;

interface Context {
  roundName: string;
  sectionName: string;
  generatedOn: string;
}

/** The data of each document. */
export interface ConferencesDocuments {
  'conference-prep': {
    payload: {
      'ID-GN': string;
      'ID-LN': string;
      /** The photo of the child, as a `data:` URL. */
      'ID-P': string | null;
      GRD: { subjects: SubjectStanding[] };
      ATT: AttendanceCountLine;
      'BEH-C': BehaviorCounts;
      'SUP-L': string[];
      CON: RecentContact[];
      TF: TalkAbout;
      FUP: FollowUpItem[];
    };
    params: Context & { handling: string };
  };
  'conference-prep-support-addendum': {
    payload: { 'ID-GN': NamedChild; 'SUP-D': { category: string; detail: string }[] };
    params: { asOf: string; generatedOn: string; handling: string };
  };
  'conference-slip': {
    payload: { 'ID-GN': string; 'ID-LN': string; RCP: string[]; SLOT: SlotFields };
    params: Pick<Context, 'roundName' | 'generatedOn'>;
  };
  /** Entry i of each list is about the same conference. */
  'conference-day-schedule': {
    payload: { 'ID-GN': NamedChild[]; RCP: string[][]; SLOT: SlotFields[] };
    params: Context & { date: string; handling: string };
  };
  /** Hangs in the corridor, so it does not say who has booked. */
  'conference-signup': {
    payload: Record<never, never>;
    params: Context & { dates: string[]; slots: Slot[] };
  };
}
