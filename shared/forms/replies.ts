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
  /** What it charges; null when it collects no money. Who has paid stands with the rest of the money. */
  amountCents: number | null;
  /** The teacher's own. It is never printed. */
  note: string | null;
  /** The classes it went to. */
  sectionIds: string[];
}

/** One child on the list of a form. */
export interface FormEntry {
  studentId: string;
  goesBy: string;
  lastName: string;
  /** Both, told apart from every other child of that name. */
  name: string;
  status: FormStatus;
  /** Null for a child who was never marked. */
  changedAt: string | null;
}

/** How far a form has come. */
export interface Completion {
  total: number;
  /** Those who have to return it. */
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

/** What each channel of this feature answers. */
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
