import type { Round } from '#shared/conferences/replies';
import type { Told } from '../common/told';

/** What every tab knows of the screen around it. */
export interface InRound extends Told {
  round: Round;
  yearId: string;
  sectionId: string | undefined;
  /** Empty while there is none. */
  periodId: string;
  /** Reads again who is booked, after something was changed. */
  reload: () => Promise<void>;
}

/** "2026-11-12 15:30" */
export const momentText = (startsAt: string | null): string =>
  startsAt?.slice(0, 16).replace('T', ' ') ?? 'not booked';
