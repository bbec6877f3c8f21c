import type { FreshnessReport } from '../print/freshness';
import type { PacketPage, ProcedureKind } from './kinds';

export interface Procedure {
  id: string;
  sectionId: string;
  kind: ProcedureKind;
  title: string;
  body: string;
  sort: number;
}

export interface SubPlan {
  id: string;
  sectionId: string;
  /** The day that the plan is for, not the day on which it was written. */
  targetDate: string;
  body: string;
}

export interface PacketPageResult {
  page: PacketPage;
  bytes: number;
  /** Kinds of data that were removed because this page may not carry them, such as "ID-P" for the photo. */
  stripped: string[];
  /** Whether the complete page was printed or saved. */
  delivered: boolean;
  pagesNotMade: number;
  renderReported: boolean;
}

export interface PacketResult {
  targetDate: string;
  pages: PacketPageResult[];
  /** The pages that the teacher has turned off. */
  skipped: PacketPage[];
  planMissing: boolean;
  stripped: string[];
  /** How many emergency sheets for the office were printed or saved. `officeSheetsFailed` counts the others. */
  officeSheets: number;
  officeSheetsFailed: number;
  /** The name of the folder with the saved emergency sheets. It is beside the packet's folder. */
  officeFolder: string | null;
  delivered: boolean;
  /** If several pages failed, this is the reason for the first one. */
  failureReason: string | null;
  savedTo: string | null;
}

export interface KitResult {
  bytes: number;
  stripped: string[];
  /** Whether attendance had been taken. If not, the kit lists the whole class. */
  attendanceFinalized: boolean;
  /** The time of day that the kit describes. */
  at: string;
  printed: boolean;
  savedTo: string | null;
  failureReason: string | null;
}

export interface KitFreshness extends Pick<FreshnessReport, 'stale' | 'reason' | 'changed'> {
  /** `stale-day` means that a new school day has begun since the kit was printed. */
  state: FreshnessReport['state'] | 'stale-day';
}

export interface SubfolderReplies {
  'sub:procedures': { procedures: Procedure[] };
  'sub:save-procedure': { procedure: Procedure | undefined };
  'sub:remove-procedure': { ok: true };
  'sub:plan': { plan: SubPlan | null };
  'sub:save-plan': { plan: SubPlan };
  'sub:packet-preferences': { preferences: Record<PacketPage, boolean> };
  'sub:set-packet-preference': { ok: true };
  'sub:build-packet': PacketResult;
  'sub:packet-freshness': { freshness: FreshnessReport };
  'sub:kit-freshness': { freshness: KitFreshness };
  'sub:print-kit': KitResult;
}
