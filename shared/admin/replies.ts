import type { GeneratedSource, MoneyKind, PaymentMethod, Recurrence, TodoSource } from './kinds';

/* ---- To-dos ---- */

export interface Todo {
  id: string;
  title: string;
  dueDate: string;
  /** The teacher has flagged the to-do. */
  priority: boolean;
  /** Null while the to-do is open. */
  doneAt: string | null;
  source: TodoSource;
  /** Identifies what the to-do was made from. Null if the teacher typed it. */
  sourceKey: string | null;
  studentId: string | null;
  sectionId: string | null;
  recurrence: Recurrence | null;
}

/** The to-dos that the teacher made from one insight card (see `shared/insights/cards.ts`). */
export interface TodoInsightState {
  open?: Todo;
  /** The last completed one comes first. */
  completed: Pick<Todo, 'id' | 'title' | 'dueDate' | 'doneAt'>[];
}

export interface CompletionResult {
  todo: Todo | undefined;
  /** The next to-do of the series, if there is one. */
  next: Todo | null;
}

export interface SweepResult {
  created: number;
  bySource: Record<GeneratedSource, number>;
}

/* ---- Classroom money ---- */

export interface Collection {
  id: string;
  yearId: string;
  name: string;
  formId: string | null;
  dueDate: string;
  /** What each child is charged. */
  amountCents: number;
  note: string | null;
  sectionIds: string[];
}

/** One entry in the ledger of a child, such as a payment. */
export interface LedgerEntry {
  id: string;
  studentId: string;
  kind: MoneyKind;
  amountCents: number;
  /** The change to what the family owes: negative for a payment. */
  effectCents: number;
  date: string;
  method: PaymentMethod | null;
  checkNumber: string | null;
  reason: string | null;
  correctsEntryId: string | null;
  refundsPaymentId: string | null;
  voidedAt: string | null;
  voidReason: string | null;
}

interface NamedChild {
  goesBy: string;
  lastName: string;
}

/** What one child has paid and still owes in a collection. */
export interface StudentStanding extends NamedChild {
  studentId: string;
  /** The name in class and the last name, such as "Emma Nguyen". If another child has the same ones: "Emma Nguyen (2)". */
  name: string;
  balanceCents: number;
  /** Payments less refunds. */
  paidCents: number;
  /** Includes voided entries. The oldest comes first. */
  entries: LedgerEntry[];
}

export interface MoneyTotals {
  chargedCents: number;
  collectedCents: number;
  outstandingCents: number;
  outstandingStudents: number;
  settledStudents: number;
}

/** A payment by cash or check that is not in a deposit yet. */
export interface DepositCandidate {
  payment: LedgerEntry;
  /** The refunds of this payment from before the deposit. */
  refunds: LedgerEntry[];
  netCents: number;
}

export interface PendingDeposit {
  collectionId: string;
  candidates: (DepositCandidate & NamedChild)[];
  totalCents: number;
}

export interface DepositItem {
  entryId: string;
  role: 'payment' | 'pre-deposit-refund';
  netCents: number;
  studentId: string;
  goesBy: string;
  method: PaymentMethod | null;
  checkNumber: string | null;
  date: string;
  refundsPaymentId: string | null;
}

/** An envelope of cash and checks that went to the school office. It never changes. */
export interface Deposit {
  id: string;
  yearId: string;
  depositedOn: string;
  note: string | null;
  totalCents: number;
  items: DepositItem[];
}

/* ---- Professional development ---- */

export interface PdCategory {
  id: string;
  name: string;
  sort: number;
  active: boolean;
}

export interface PdEntry {
  id: string;
  date: string;
  hoursHundredths: number;
  category: string;
  provider: string | null;
  topic: string | null;
  note: string | null;
  /** The id of the file with the certificate. */
  attachmentId: string | null;
  voidedAt: string | null;
}

/** Both dates are included. */
export interface DateRange {
  from: string;
  to: string;
}

/** The hours that a teaching license requires between two dates. */
export interface PdWindow extends DateRange {
  id: string;
  label: string;
  targetHundredths: number;
}

export interface WindowProgress extends Omit<PdWindow, 'id'> {
  doneHundredths: number;
  remainingHundredths: number;
  percent: number;
  met: boolean;
}

export interface CategoryTotal {
  category: string;
  hoursHundredths: number;
  entries: number;
}

export interface YearTotal extends DateRange {
  yearId: string;
  label: string;
  hoursHundredths: number;
}

export interface PdSummary {
  byYear: YearTotal[];
  windows: WindowProgress[];
  categories: CategoryTotal[];
  totalHundredths: number;
}

type Ok = { ok: true };

/** The reply of each channel. */
export interface AdminReplies {
  'todo:list': { todos: Todo[]; students: { id: string; name: string }[]; asOf: string };
  'todo:create': { todo: Todo };
  'todo:update': { todo: Todo | undefined };
  'todo:complete': CompletionResult;
  'todo:reopen': { todo: Todo | undefined };
  'todo:void': Ok;
  'todo:sweep': SweepResult;
  'todo:from-insight': { todo: Todo };
  'todo:for-insights': { states: Record<string, TodoInsightState> };
  'todo:overdue-count': { count: number };
  'money:collections': { collections: Collection[] };
  'money:create-collection': { collection: Collection };
  /** `again` has the names of the children who are charged again because their earlier charge was voided. */
  'money:charge-students': { created: number; again: string[] };
  'money:standings': { standings: StudentStanding[]; totals: MoneyTotals };
  'money:add-entry': { entry: LedgerEntry };
  'money:void-entry': { entry: LedgerEntry };
  'money:pending-deposit': PendingDeposit;
  'money:mark-deposited': { deposit: Deposit | null };
  'money:deposits': { deposits: Deposit[] };
  'pd:categories': { categories: PdCategory[] };
  'pd:create-category': { category: PdCategory };
  'pd:entries': { entries: PdEntry[] };
  'pd:add-entry': { entry: PdEntry };
  'pd:void-entry': Ok;
  'pd:attach-certificate': { entry: PdEntry };
  'pd:windows': { windows: PdWindow[] };
  'pd:create-window': { window: PdWindow };
  'pd:remove-window': Ok;
  'pd:summary': { summary: PdSummary };
}
