import { IPC } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import { invokeMain } from '../common/client';

/** The chart on screen. One that is only begun is written with the first thing that is done to it. */
export interface ShownChart {
  /** Null until it is written. */
  chartId: string | null;
  /** On a begun one everybody who is still in the class sits as on this one. */
  seatedAs: string | null;
  /** Its id, for whatever is done to it. */
  written: () => Promise<string>;
  /** When the rules cannot be met, it is not written for that. */
  arrange: (how: Pick<Payload<'seating:auto'>, 'date' | 'keepPinned'>) => Promise<Reply<'seating:auto'>>;
}

export const storedChart = (chartId: string): ShownChart => ({
  ...{ chartId, seatedAs: null },
  written: async () => chartId,
  arrange: (how) => invokeMain(IPC.seatingAuto, { chartId, ...how }),
});

export function begunChart(begin: Payload<'seating:create-chart'>): ShownChart {
  // One after the other, or two quick moves would begin two charts.
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = <T>(act: () => Promise<T>): Promise<T> => {
    const next = last.then(act, act);
    last = next;
    return next;
  };
  const shown: ShownChart = {
    ...{ chartId: null, seatedAs: begin.seatedAs ?? null },
    written: () =>
      inTurn(async () => {
        shown.chartId ??= (await invokeMain(IPC.seatingCreateChart, begin)).chart.id;
        return shown.chartId;
      }),
    arrange: (how) =>
      inTurn(async () => {
        const { chartId } = shown;
        const reply = await invokeMain(IPC.seatingAuto, { ...(chartId ? { chartId } : { begin }), ...how });
        if (reply.ok) shown.chartId = reply.chart.id;
        return reply;
      }),
  };
  return shown;
}
