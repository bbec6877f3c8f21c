import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { ChartWithViolations, OverrideEntry, SeatAssignment } from '#shared/seating/replies';
import { invokeMain } from '../common/client';
import { useAnswer } from '../common/load';
import { afterMove, type Move } from './moves';
import type { ShownChart } from './shown-chart';
import type { RoomProps } from './view';

interface Chart extends ChartWithViolations {
  /** The broken rules that the teacher has accepted on this chart. */
  kept: OverrideEntry[];
}

/**
 * Loads a chart and moves children on it. A move shows at once: until it is stored, it is applied on top of the newest
 * reply. The main process replies in the order of the requests, so the newest reply is always the last to arrive.
 */
export function useChart(shown: ShownChart, room: RoomProps) {
  const [answer, setAnswer] = useState<Chart | null>(null);
  const [moves, setMoves] = useState<Move[]>([]);
  const read = async () => {
    const chart = await (shown.chartId ? readChart(shown.chartId) : readBegun(shown.seatedAs, room));
    setAnswer(chart);
    return chart;
  };
  const { error, reload } = useAnswer('chart', read);

  const move = async (made: Move) => {
    setMoves((others) => [...others, made]);
    try {
      const reply = await send(await shown.written(), made);
      setAnswer((now) => now && { ...now, ...(reply ?? { chart: moved(now.chart, [made]) }) });
    } catch (refusal) {
      await reload();
      throw refusal;
    } finally {
      setMoves((others) => others.filter((each) => each !== made));
    }
  };
  return { chart: answer && { ...answer, chart: moved(answer.chart, moves) }, error, read, move };
}

async function readChart(chartId: string): Promise<Chart> {
  const [chart, { overrides }] = await Promise.all([
    invokeMain(IPC.seatingChart, { chartId }),
    invokeMain(IPC.seatingOverrides, { chartId }),
  ]);
  return { ...chart, kept: overrides };
}

/** Returns a chart that is not stored yet. If `seatedAs` is given, it starts with the seats of that earlier chart. */
async function readBegun(
  seatedAs: string | null,
  { sectionId, date, layout, nameOf }: RoomProps,
): Promise<Chart> {
  const chart = {
    ...{ id: '', sectionId, layoutId: layout.id, name: null },
    ...{ fromDate: date, untilDate: null, appliedAt: null, assignments: [] },
  };
  if (!seatedAs) return { chart, violations: [], kept: [] };
  const earlier = await invokeMain(IPC.seatingChart, { chartId: seatedAs });
  const isInClass = (studentId: string) => nameOf(studentId) !== undefined;
  return {
    chart: {
      ...chart,
      assignments: earlier.chart.assignments.filter(({ studentId }) => isInClass(studentId)),
    },
    violations: earlier.violations.filter(({ studentIds }) => studentIds.every(isInClass)),
    kept: [],
  };
}

const moved = (chart: Chart['chart'], moves: Move[]) => ({
  ...chart,
  assignments: moves.reduce(afterMove, chart.assignments),
});

/**
 * Moves everybody to the seats in `wanted`. Two children can swap seats in a move, but no move displaces a child whom an
 * earlier one has seated.
 */
export async function seatAs(
  chartId: string,
  assignments: SeatAssignment[],
  wanted: SeatAssignment[],
): Promise<void> {
  const staying = new Set(wanted.map(({ studentId }) => studentId));
  const leaving = assignments.filter(({ studentId }) => !staying.has(studentId));
  const moves: Move[] = [
    ...leaving.map(({ studentId }) => ({ to: 'tray', studentId }) as const),
    ...wanted.map(({ studentId, seatId }) => ({ to: 'seat', studentId, seatId }) as const),
    ...wanted.flatMap(({ studentId, pinned }) => (pinned ? [{ to: 'pin', studentId, pinned } as const] : [])),
  ];
  await Promise.all(moves.map((move) => send(chartId, move)));
}

/** Returns the stored chart after the move. Null for a pin, which changes no seat. */
async function send(chartId: string, move: Move): Promise<ChartWithViolations | null> {
  const { studentId } = move;
  if (move.to === 'seat') return invokeMain(IPC.seatingAssign, { chartId, studentId, seatId: move.seatId });
  if (move.to === 'tray') return invokeMain(IPC.seatingUnassign, { chartId, studentId });
  await invokeMain(IPC.seatingPin, { chartId, studentId, pinned: move.pinned });
  return null;
}
