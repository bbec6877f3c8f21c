import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { ChartWithViolations, OverrideEntry, SeatAssignment } from '#shared/seating/replies';
import { invokeMain } from '../common/client';
import { useAnswer } from '../common/load';
import { afterMove, type Move } from './moves';
import type { ShownChart } from './shown-chart';
import type { RoomProps } from './view';

interface Chart extends ChartWithViolations {
  /** Broken rules that the teacher keeps. */
  kept: OverrideEntry[];
}

/**
 * The chart on screen. A move shows at once, on top of the newest answer, until main has made it; main answers in the
 * order in which it is asked, so the newest answer is the last one to come.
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

/** A chart that main does not know yet. */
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

/** Everybody where they sit in `wanted`. Each move leaves those who were seated before it where they are. */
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

/** The chart as main has it now, or nothing where a move changes no seat. */
async function send(chartId: string, move: Move): Promise<ChartWithViolations | null> {
  const { studentId } = move;
  if (move.to === 'seat') return invokeMain(IPC.seatingAssign, { chartId, studentId, seatId: move.seatId });
  if (move.to === 'tray') return invokeMain(IPC.seatingUnassign, { chartId, studentId });
  await invokeMain(IPC.seatingPin, { chartId, studentId, pinned: move.pinned });
  return null;
}
