import type { Ask } from '../common/ask-panel';
import type { Press } from '../common/press';

/** The props that every card of the Support tab gets. */
export interface SupportPlan {
  studentId: string;
  yearId: string | undefined;
  /** `actions` and `ask` both load the whole tab again after a change. */
  actions: Press;
  ask: Ask;
}
