import type { PairConstraint } from '../groups/replies';
import type { ItemKind, NeedKind, OverrideKind, Rotation } from './kinds';
import type { Block, Cell } from './room';

export interface LayoutSummary {
  id: string;
  sectionId: string;
  name: string;
  gridCols: number;
  gridRows: number;
  /** 0 once it is retired: it is not offered for a new chart, and its charts stay. */
  active: 0 | 1;
}

export interface LayoutItem extends Block {
  id: string;
  kind: ItemKind;
  label: string | null;
  rotation: Rotation;
  sort: number;
}

export interface Seat extends Cell {
  id: string;
  itemId: string;
  /** Its place on its item. */
  seatIndex: number;
  label: string | null;
}

export interface LayoutRecord extends LayoutSummary {
  items: LayoutItem[];
  /** Front row first, from left to right. */
  seats: Seat[];
}

/** What a seat is like. It follows from where the furniture stands, and is never stored. */
export interface SeatFact extends Cell {
  id: string;
  itemId: string;
  isFront: boolean;
  isAisle: boolean;
  isNearDoor: boolean;
  /** The seats at the same item, and those on the same square or one step away. */
  neighbours: string[];
}

export interface LayoutRetirePreview {
  name: string;
  charts: { name: string | null; fromDate: string; untilDate: string | null }[];
  /** The class sits on it that day. */
  inForce: boolean;
  keeps: string;
  changes: string[];
}

export interface NeedRule {
  studentId: string;
  kind: NeedKind;
}

export interface SeatNeedEntry extends NeedRule {
  id: string;
  studentName: string;
  /** The teacher's own reason. It is never printed. */
  note: string | null;
}

export type SeatingRule = ({ rule: 'pair' } & PairConstraint) | ({ rule: 'need' } & NeedRule);

/** Why the rules cannot all be met. */
export interface SeatingClash {
  rules: SeatingRule[];
  message: string;
}

/** A rule that an arrangement breaks. */
export interface SeatingViolation {
  rule: SeatingRule;
  studentIds: string[];
  message: string;
}

export interface SeatAssignment {
  seatId: string;
  studentId: string;
  pinned: boolean;
}

export interface ChartRecord {
  id: string;
  sectionId: string;
  layoutId: string;
  name: string | null;
  fromDate: string;
  /** The last day on which it held. Null while it holds. */
  untilDate: string | null;
  /** Null for a draft, which is no history yet. */
  appliedAt: string | null;
  assignments: SeatAssignment[];
}

/** A chart that is not applied yet, and the room it is for. */
export type ChartDraft = Pick<ChartRecord, 'id' | 'layoutId'>;

export interface ChartWithViolations {
  chart: ChartRecord;
  /** What it breaks, without what the teacher chose to keep. */
  violations: SeatingViolation[];
}

export interface ChartHistoryEntry {
  id: string;
  name: string | null;
  layoutId: string;
  layoutName: string;
  fromDate: string;
  untilDate: string | null;
  seated: number;
}

export interface SeatHistoryEntry {
  chartId: string;
  fromDate: string;
  untilDate: string | null;
  seatLabel: string;
}

/** A broken rule that the teacher keeps on one chart. */
export interface OverrideEntry {
  id: string;
  kind: OverrideKind;
  studentA: string;
  studentB: string | null;
  nameA: string;
  nameB: string | null;
  note: string | null;
}

export interface Arranged {
  chart: ChartRecord;
  /** Children for whom the room has no seat. */
  unseated: string[];
}

interface Done {
  ok: true;
}

export interface SeatingReplies {
  'seating:layouts': { layouts: LayoutSummary[] };
  'seating:layout': { layout: LayoutRecord | null; facts: SeatFact[] };
  'seating:create-layout': { layout: LayoutRecord };
  'seating:rename-layout': Done;
  'seating:set-layout-active': Done;
  'seating:preview-retire-layout': { consequence: LayoutRetirePreview };
  'seating:duplicate-layout': { layout: LayoutRecord };
  'seating:add-item': { id: string };
  'seating:move-item': Done;
  'seating:remove-item': Done;

  'seating:needs': { needs: SeatNeedEntry[] };
  'seating:set-need': Done;
  'seating:remove-need': Done;

  'seating:create-chart': { chart: ChartRecord };
  'seating:chart': ChartWithViolations;
  'seating:chart-on': { chart: ChartRecord | null; drafts: ChartDraft[] };
  'seating:apply-chart': { chart: ChartRecord };
  'seating:charts': { charts: ChartHistoryEntry[] };
  'seating:seat-history': { history: SeatHistoryEntry[] };
  /** What stands in the way is an answer, not a failure: the teacher acts on it. */
  'seating:auto': ({ ok: true; clashes: [] } & Arranged) | { ok: false; clashes: SeatingClash[] };
  'seating:assign': ChartWithViolations;
  'seating:unassign': ChartWithViolations;
  'seating:pin': Done;
  'seating:override': ChartWithViolations;
  'seating:overrides': { overrides: OverrideEntry[] };
  'seating:clear-override': Done;
}
