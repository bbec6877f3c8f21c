import type { Ask } from '../common/ask-panel';
import type { Press } from '../common/press';

/** What each card of the Support tab is given. */
export interface SupportPlan {
  studentId: string;
  yearId: string | undefined;
  /** Everything is read again after either of these. */
  actions: Press;
  ask: Ask;
}
