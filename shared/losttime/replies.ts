import type { InterruptionCategory } from '../live/replies';
import type { Counted, LostTimeTotals } from './totals';

export interface LostTimeCategory extends InterruptionCategory {
  /** False for a retired category: it is no longer offered as a chip, but its entries still count. */
  active: boolean;
  /** The number of entries with this category, in all years and classes. Voided entries do not count. */
  entries: number;
}

export interface LostTimeEntry extends Counted {
  id: string;
  /** Null if the whole school lost the time. */
  sectionId: string | null;
  note: string | null;
  /**
   * `live`: timed between two taps. `entered`: added afterwards, so that only the length of the entry means anything, not
   * its times.
   */
  source: 'live' | 'entered';
  startedAt: string;
  endedAt: string | null;
}

export type VoidedLostTime = LostTimeEntry & { voidReason: string };

export interface LostTimeReplies {
  'losttime:categories': { categories: LostTimeCategory[] };
  'losttime:create-category': { category: LostTimeCategory };
  'losttime:update-category': { category: LostTimeCategory };
  'losttime:add': { entry: LostTimeEntry };
  'losttime:update': { entry: LostTimeEntry };
  'losttime:void': { ok: true };
  'losttime:entries': { entries: LostTimeEntry[] };
  'losttime:voided': { entries: VoidedLostTime[] };
  'losttime:summary': { summary: LostTimeTotals };
}
