import type { BatchResult } from '../documents/batch';
import type { Slot } from './grid';
import type { AppointmentStatus, InterpreterState, Modality } from './kinds';

export interface Window extends Slot {
  id: string;
}

export interface Break extends Window {
  label: string | null;
}

/**
 * A period of parent conferences: its days, the times when the teacher is available on them, and the length of the slots.
 */
export interface Round {
  id: string;
  yearId: string;
  name: string;
  fromDate: string;
  toDate: string;
  slotMinutes: number;
  /** The pause between two slots. */
  bufferMinutes: number;
  windows: Window[];
  breaks: Break[];
}

interface Recipient {
  adultId: string;
  name: string;
  preferredLanguage: string | null;
}

/** One conference about one child with the adults who come. Parents who come separately have one appointment each. */
export interface Appointment {
  id: string;
  roundId: string;
  studentId: string;
  /** The name that the child goes by, and the last name. */
  studentName: string;
  /** `YYYY-MM-DDTHH:MM:00`, or null if the appointment has no time yet. */
  startsAt: string | null;
  endsAt: string | null;
  status: AppointmentStatus;
  modality: Modality;
  location: string | null;
  interpreterState: InterpreterState;
  interpreterLanguage: string | null;
  interpreterNeeded: boolean;
  outcomeNote: string | null;
  /** The entry in the contact log that was made when the conference was held. */
  contactEntryId: string | null;
  /** In the order in which the adults are to be called. */
  recipients: Recipient[];
}

export interface BookedSlot extends Slot {
  appointment: Appointment | null;
}

export interface BookedGrid {
  roundId: string;
  problems: string[];
  slots: BookedSlot[];
  /** Appointments at a time that is not a slot any more, or that another child has been given. They keep their time. */
  offGrid: Appointment[];
  /** Appointments that were taken out of their slot, or that never had one. */
  withoutTime: Appointment[];
}

export interface UnscheduledStudent {
  id: string;
  goesBy: string;
  lastName: string;
  /** `goesBy` and `lastName`, with a number if another child has the same names. */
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
  /** Whether a second page with the accommodations may be made for this child. */
  includeSupportDetail: boolean;
}

/** The reply of each channel. */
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
