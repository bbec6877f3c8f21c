import type { Reply } from '#shared/ipc/contract';
import type { Told } from './told';

/** The child whose profile is open, as every tab of it is given. */
export interface OpenProfile extends Told {
  profile: Reply<'student:get'>;
  yearId: string | undefined;
  /** The grading period for the child's grades. */
  periodId: string | undefined;
  /** After a change: says what was done, if anything, and reads the profile again. */
  onChanged: (done?: string) => Promise<void>;
}
