import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type {
  ChartRecord,
  ChartWithViolations,
  OverrideEntry,
  SeatAssignment,
} from '#shared/seating/replies';
import { invokeMain } from '../common/client';
import { useAnswer } from '../common/load';
import { afterMove, type Move } from './moves';

interface Chart extends ChartWithViolations {
  /** Broken rules that the teacher keeps. */
  kept: OverrideEntry[];
}

/**
 * The chart on screen. A move shows at once, on top of the newest answer, until main has made it; main answers in the
 * order in which it is asked, so the newest answer is the last one to come.
 */
export function useChart(chartId: string) {
  const [answer, setAnswer] = useState<Chart | null>(null);
  const [moves, setMoves] = useState<Move[]>([]);
  const read = async () => {
    const [chart, { overrides }] = await Promise.all([
      invokeMain(IPC.seatingChart, { chartId }),
      invokeMain(IPC.seatingOverrides, { chartId }),
    ]);
    setAnswer({ ...chart, kept: overrides });
    return chart;
  };
  const { error, reload } = useAnswer(chartId, read);

  const move = async (made: Move) => {
    setMoves((others) => [...others, made]);
    try {
      const reply = await send(chartId, made);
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

const moved = (chart: Chart['chart'], moves: Move[]) => ({
  ...chart,
  assignments: moves.reduce(afterMove, chart.assignments),
});

/** Everybody where they sit in `wanted`. Each move leaves those who were seated before it where they are. */
export async function seatAs(
  { id: chartId, assignments }: Pick<ChartRecord, 'id' | 'assignments'>,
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
