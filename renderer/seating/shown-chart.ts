import { IPC } from '#shared/ipc/channels';
import type { Payload, Reply } from '#shared/ipc/contract';
import { invokeMain } from '../common/client';

/** The chart on screen. A new chart is not stored until the teacher first does something with it. */
export interface ShownChart {
  /** Null until the chart is stored. */
  chartId: string | null;
  /**
   * For a new chart, the id of an earlier one. Children who are still in the class start on the seats that they have there.
   */
  seatedAs: string | null;
  /** Returns the id of the chart. Stores a new chart first. */
  written: () => Promise<string>;
  /** Arranges the children automatically. A new chart is stored only if the rules can be met. */
  arrange: (how: Pick<Payload<'seating:auto'>, 'date' | 'keepPinned'>) => Promise<Reply<'seating:auto'>>;
}

export const storedChart = (chartId: string): ShownChart => ({
  ...{ chartId, seatedAs: null },
  written: async () => chartId,
  arrange: (how) => invokeMain(IPC.seatingAuto, { chartId, ...how }),
});

export function begunChart(begin: Payload<'seating:create-chart'>): ShownChart {
  // Runs the calls one after the other. Otherwise two quick moves would create two charts.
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
