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
  /** The day it is for, not the day it was written on. */
  targetDate: string;
  body: string;
}

export interface PacketPageResult {
  page: PacketPage;
  bytes: number;
  /** The field groups that were offered and may not leave by this page. */
  stripped: string[];
  /** On paper or in the folder, and whole. */
  delivered: boolean;
  pagesNotMade: number;
  renderReported: boolean;
}

export interface PacketResult {
  targetDate: string;
  pages: PacketPageResult[];
  /** Those that she left out. */
  skipped: PacketPage[];
  planMissing: boolean;
  stripped: string[];
  /** Emergency sheets that reached the printer or the folder, and those that did not. */
  officeSheets: number;
  officeSheetsFailed: number;
  /** The name of the folder with the saved emergency sheets. It lies beside the packet's folder. */
  officeFolder: string | null;
  delivered: boolean;
  /** Why the first page that failed did. */
  failureReason: string | null;
  savedTo: string | null;
}

export interface KitResult {
  bytes: number;
  stripped: string[];
  /** Whether the register had been taken. Without it the kit lists everybody. */
  attendanceFinalized: boolean;
  /** The time it speaks for. */
  at: string;
  printed: boolean;
  savedTo: string | null;
  failureReason: string | null;
}

export interface KitFreshness extends Pick<FreshnessReport, 'stale' | 'reason' | 'changed'> {
  /** `stale-day`: a new school day has begun since it was printed. */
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
