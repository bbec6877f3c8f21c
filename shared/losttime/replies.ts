import type { InterruptionCategory } from '../live/replies';

export interface LostTimeCategory extends InterruptionCategory {
  /** False once retired: no chip any more, while what was filed under it goes on counting. */
  active: boolean;
  /** What is filed under it and not voided, in every year and class. */
  entries: number;
}

export interface LostTimeReplies {
  'losttime:categories': { categories: LostTimeCategory[] };
}
