import type { BatchResult } from '../documents/batch';
import type { FormStatus } from './kinds';

export interface Form {
  id: string;
  yearId: string;
  title: string;
  sentDate: string;
  dueDate: string;
  needsSignature: boolean;
  collectsMoney: boolean;
  /** What the form charges, or null if it collects no money. Payments are not stored with the form but in the ledger. */
  amountCents: number | null;
  /** The teacher's own note. It is never printed. */
  note: string | null;
  /** The classes that the form went to. */
  sectionIds: string[];
}

/** One child on the list of a form. */
export interface FormEntry {
  studentId: string;
  goesBy: string;
  lastName: string;
  /** The first and last name, with an addition if another child has the same name. */
  name: string;
  status: FormStatus;
  /** Null for a child who was never marked. */
  changedAt: string | null;
}

/** How many children have returned a form. */
export interface Completion {
  total: number;
  /** The number of children who have to return the form. */
  applicable: number;
  returned: number;
  outstanding: number;
  excused: number;
  notApplicable: number;
  percent: number;
}

export interface ListedForm extends Form {
  completion: Completion;
  overdue: boolean;
}

/** A form that one child still owes. */
export interface OwedForm {
  formId: string;
  title: string;
  dueDate: string;
  needsSignature: boolean;
  amountCents: number | null;
  overdue: boolean;
}

/** The reply of each channel. */
export interface FormsReplies {
  'forms:list': { forms: ListedForm[] };
  'forms:create': { form: Form };
  'forms:update': { form: Form };
  'forms:void': { ok: true };
  'forms:roster': { roster: FormEntry[]; completion: Completion };
  'forms:set-status': { entry: FormEntry };
  'forms:mark-all-returned': { changed: number };
  'forms:outstanding': { students: FormEntry[] };
  'forms:owed-by': { owed: OwedForm[] };
  'forms:overdue-count': { count: number };
  'forms:batch-reminders': BatchResult;
}
