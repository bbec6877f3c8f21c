import { IPC } from '#shared/ipc/channels';
import { periodOn } from '#shared/year/periods';
import { useLoad } from '../common/load';
import { useToday } from '../common/minute';

/** Finds today's grading period. A child's profile shows the grades of this period. */
export function useCurrentPeriod(yearId: string | undefined) {
  const today = useToday();
  const { data, error } = useLoad(IPC.yearPeriods, yearId ? { yearId } : null);
  return { periodId: periodOn(data?.periods ?? [], today)?.id, error };
}
