import type { Reply } from '#shared/ipc/contract';
import type { StatusSetters } from './status-message';

/** The props of every tab in a child's profile. */
export interface ProfileTabProps extends StatusSetters {
  profile: Reply<'student:get'>;
  yearId: string | undefined;
  /** The grading period for the child's grades. */
  periodId: string | undefined;
  /** Call this after a change. It shows `done`, if given, and loads the profile again. */
  onChanged: (done?: string) => Promise<void>;
}
