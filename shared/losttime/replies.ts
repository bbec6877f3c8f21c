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

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type LostTimeToCome =
  | 'losttime:create-category'
  | 'losttime:update-category'
  | 'losttime:add'
  | 'losttime:update'
  | 'losttime:void'
  | 'losttime:entries'
  | 'losttime:voided'
  | 'losttime:summary'
  | 'live:start-interruption'
  | 'live:end-interruption'
  | 'live:open-interruption';
