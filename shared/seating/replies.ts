import type { PairConstraint } from '../groups/replies';
import type { ItemKind, NeedKind, OverrideKind, Rotation } from './kinds';
import type { Block, Cell } from './room';

export interface LayoutSummary {
  id: string;
  sectionId: string;
  name: string;
  gridCols: number;
  gridRows: number;
  /** 0 if the layout is retired. Then it is not offered for a new chart, but its charts stay. */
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
  /** The number of the seat at its item, starting from 0. */
  seatIndex: number;
  label: string | null;
}

export interface LayoutRecord extends LayoutSummary {
  items: LayoutItem[];
  /** Front row first, from left to right. */
  seats: Seat[];
}

/** Facts about a seat that follow from the positions of the furniture. They are never stored. */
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
  /** Whether the class uses this layout on that day. */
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

/** A reason why the rules cannot all be met. */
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
  /** The last day of the chart, or null if no other chart has followed. */
  untilDate: string | null;
  /** Null for a draft, which does not count as history yet. */
  appliedAt: string | null;
  assignments: SeatAssignment[];
}

/** A chart that is not applied yet, and its layout. */
export type ChartDraft = Pick<ChartRecord, 'id' | 'layoutId'>;

export interface ChartWithViolations {
  chart: ChartRecord;
  /** The rules that the chart breaks, without those that the teacher has accepted as broken. */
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

/** A broken rule that the teacher has accepted on one chart. */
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
  /**
   * If the rules cannot be met, the reply gives the reasons instead of an error, so that the teacher can change something.
   */
  'seating:auto': ({ ok: true; clashes: [] } & Arranged) | { ok: false; clashes: SeatingClash[] };
  'seating:assign': ChartWithViolations;
  'seating:unassign': ChartWithViolations;
  'seating:pin': Done;
  'seating:override': ChartWithViolations;
  'seating:overrides': { overrides: OverrideEntry[] };
  'seating:clear-override': Done;
}
