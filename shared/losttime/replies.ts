import type { InterruptionCategory } from '../live/replies';
import type { Counted, LostTimeTotals } from './totals';

export interface LostTimeCategory extends InterruptionCategory {
  /** False once retired: no chip any more, while what was filed under it goes on counting. */
  active: boolean;
  /** What is filed under it and not voided, in every year and class. */
  entries: number;
}

export interface LostTimeEntry extends Counted {
  id: string;
  /** Null when the whole school lost it. */
  sectionId: string | null;
  note: string | null;
  /** `live` between two taps; `entered` afterwards, and then its times mean nothing but its length. */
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
