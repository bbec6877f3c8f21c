import type { Round } from '#shared/conferences/replies';
import type { StatusSetters } from '../common/status-message';

/** What every tab gets from the screen around it. */
export interface InRound extends StatusSetters {
  round: Round;
  yearId: string;
  sectionId: string | undefined;
  /** Empty if there is no grading period. */
  periodId: string;
  /** Loads the appointments again. Call this after every change. */
  reload: () => Promise<void>;
}

/** "2026-11-12 15:30" */
export const momentText = (startsAt: string | null): string =>
  startsAt?.slice(0, 16).replace('T', ' ') ?? 'not booked';
