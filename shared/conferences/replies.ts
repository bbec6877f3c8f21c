import type { BatchResult } from '../documents/batch';
import type { Slot } from './grid';
import type { AppointmentStatus, InterpreterState, Modality } from './kinds';

export interface Window extends Slot {
  id: string;
}

export interface Break extends Window {
  label: string | null;
}

/** When the teacher meets the families: the days, the evenings on them, and how they are cut into slots. */
export interface Round {
  id: string;
  yearId: string;
  name: string;
  fromDate: string;
  toDate: string;
  slotMinutes: number;
  /** Between one slot and the next. */
  bufferMinutes: number;
  windows: Window[];
  breaks: Break[];
}

interface Recipient {
  adultId: string;
  name: string;
  preferredLanguage: string | null;
}

/** One conference about one child with the adults who come. Families that come apart have one each. */
export interface Appointment {
  id: string;
  roundId: string;
  studentId: string;
  /** Goes-by name and last name. */
  studentName: string;
  /** `YYYY-MM-DDTHH:MM:00`; null until it is booked. */
  startsAt: string | null;
  endsAt: string | null;
  status: AppointmentStatus;
  modality: Modality;
  location: string | null;
  interpreterState: InterpreterState;
  interpreterLanguage: string | null;
  interpreterNeeded: boolean;
  outcomeNote: string | null;
  /** What it filed in the contact log when it was held. */
  contactEntryId: string | null;
  /** Who is called first comes first. */
  recipients: Recipient[];
}

export interface BookedSlot extends Slot {
  appointment: Appointment | null;
}

export interface BookedGrid {
  roundId: string;
  problems: string[];
  slots: BookedSlot[];
  /** Booked for a time that is no slot any more. They stay where they are. */
  offGrid: Appointment[];
  /** Taken out of their slots, or not in one yet. */
  withoutTime: Appointment[];
}

export interface UnscheduledStudent {
  id: string;
  goesBy: string;
  lastName: string;
  /** Both, and which of two with the same. */
  name: string;
}

/** What the teacher wrote for one child's conference. */
export interface Prep {
  roundId: string;
  studentId: string;
  strengths: string;
  concerns: string;
  goals: string;
  discussionPoints: string;
  /** The second page, with the accommodations, may be made. */
  includeSupportDetail: boolean;
}

/** What each channel of this feature answers. */
export interface ConferencesReplies {
  'conference:rounds': { rounds: Round[] };
  'conference:create-round': { round: Round };
  'conference:add-window': { round: Round };
  'conference:remove-window': { ok: true };
  'conference:add-break': { round: Round };
  'conference:remove-break': { ok: true };
  'conference:grid': BookedGrid;
  'conference:appointments': { appointments: Appointment[] };
  'conference:unscheduled': { students: UnscheduledStudent[] };
  'conference:create-appointment': { appointment: Appointment };
  'conference:schedule': { appointment: Appointment };
  'conference:update-appointment': { appointment: Appointment };
  'conference:set-recipients': { appointment: Appointment };
  'conference:interpreter-suggestion': { language: string | null };
  'conference:close': { appointment: Appointment; contactEntryIds: string[] };
  'conference:void-appointment': { ok: true };
  'conference:prep': { prep: Prep };
  'conference:save-prep': { prep: Prep };
  'conference:batch-prep': BatchResult;
}
