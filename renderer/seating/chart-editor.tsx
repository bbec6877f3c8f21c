import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { SeatAssignment, SeatingClash, SeatingRule } from '#shared/seating/replies';
import { ReasonedButton, ReasonLineToolbar, RefusalHint } from '../common/buttons';
import { invokeMain } from '../common/client';
import { focusById } from '../common/focus';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { ProjectorOverlay } from '../common/projector-overlay';
import { BrokenRules, KeptRules } from './broken-rules';
import { ChartPaper } from './chart-paper';
import { ChartRoom } from './chart-room';
import type { Move } from './moves';
import type { ShownChart } from './shown-chart';
import { seatAs, useChart } from './use-chart';
import type { RoomProps, StartChart } from './view';

interface ChartEditorProps extends RoomProps {
  shown: ShownChart;
  start: StartChart;
}

/** Shows and changes a chart: who sits where, from its first day on. */
export function ChartEditor({ shown, start, ...room }: ChartEditorProps) {
  const { sectionId, date, roster, layout, nameOf } = room;
  const { written } = shown;
  const { chart: answer, error, read, move } = useChart(shown, room);
  const { press, tell, answerFor, busy, outcome } = usePress();
  const [clashes, setClashes] = useState<SeatingClash[]>([]);
  // The seats before each automatic arrangement, the latest first. “Put everyone back” restores them.
  const [before, setBefore] = useState<SeatAssignment[][]>([]);
  const [onTheWall, setOnTheWall] = useState(false);
  if (!answer) return error && <Notice kind="error">{error}</Notice>;

  const { chart, violations, kept } = answer;
  const { assignments, fromDate } = chart;
  const makeMove = (made: Move) => void press('seat', () => move(made));

  const arrange = (button: string, keepPinned: boolean) =>
    press(button, async () => {
      setClashes([]);
      const reply = await shown.arrange({ date, keepPinned });
      if (!reply.ok) {
        setClashes(reply.clashes);
        return undefined;
      }
      if (assignments.length > 0) setBefore((earlier) => [assignments, ...earlier]);
      const { violations: broken } = await read();
      if (reply.unseated.length > 0)
        return `Seated everyone who fits. ${reply.unseated.length} left in the tray — the room has fewer seats than children.`;
      return broken.length > 0
        ? 'Everyone is seated. What is still broken is about children who are pinned.'
        : 'Everyone is seated, and nothing is broken.';
    });
  const putBack = () =>
    press('back', async () => {
      const [seats = [], ...earlier] = before;
      await seatAs(await written(), assignments, seats);
      await read();
      // After the last arrangement is undone, the link that was pressed disappears. So the focus moves on.
      if (earlier.length === 0) focusById('auto-arrange');
      setBefore(earlier);
      return 'Everyone is back where they sat before.';
    });
  const apply = () =>
    press('apply', async () => {
      const chartId = await written();
      await invokeMain(IPC.seatingApplyChart, { chartId, date: fromDate });
      const [{ charts }] = await Promise.all([invokeMain(IPC.seatingCharts, { sectionId }), read()]);
      const isFirst = charts.every((each) => each.id === chartId || each.fromDate > fromDate);
      return `Applied from ${fromDate}.${isFirst ? '' : ' The previous chart is now history.'}`;
    });
  const keep = (rule: SeatingRule, where: string) =>
    press(where, async () => {
      const students =
        rule.rule === 'pair' ? { studentA: rule.a, studentB: rule.b } : { studentA: rule.studentId };
      await invokeMain(IPC.seatingOverride, { chartId: await written(), kind: rule.kind, ...students });
      await read();
      return 'Recorded. This one will not be flagged again on this chart.';
    });
  const flagAgain = (overrideId: string, names: string) =>
    press(overrideId, async () => {
      await invokeMain(IPC.seatingClearOverride, { overrideId });
      await read();
      return `${names} will be flagged again on this chart.`;
    });

  const said = outcome ?? answerFor('back');
  const working = busy('auto') || busy('shuffle') || busy('apply');
  const paper = (what: string, templateId: string) => (
    <ChartPaper {...{ what, templateId, written }} busy={working} onDelivered={tell} />
  );
  const isOlder = fromDate < date;
  const childOn = new Map(assignments.map(({ seatId, studentId }) => [seatId, studentId]));
  return (
    <>
      {error && <Notice kind="error">{error}</Notice>}
      <ReasonLineToolbar
        note={
          <>
            {assignments.length} of {roster.length} seated · {layout.seats.length} seats
            {shown.chartId === null && ' · This chart is not in force until you change or apply it.'}
            {isOlder && ` · This chart began on ${fromDate}, and a change here counts from that day on.`}
            {(said !== null || before.length > 0) && <br />}
            <b>{said}</b>{' '}
            {before.length > 0 && (
              <button type="button" className="link" data-once onClick={putBack}>
                Put everyone back
              </button>
            )}
          </>
        }
      >
        <ReasonedButton
          id="auto-arrange"
          reason={null}
          busy={working}
          afterPress={answerFor('auto')}
          onClick={() => arrange('auto', false)}
        >
          Auto-arrange
        </ReasonedButton>
        <ReasonedButton
          reason={null}
          busy={working}
          afterPress={answerFor('shuffle')}
          onClick={() => arrange('shuffle', true)}
        >
          Shuffle unlocked
        </ReasonedButton>
        <ReasonedButton
          className={chart.appliedAt ? 'btn' : 'btn main'}
          reason={null}
          busy={working}
          afterPress={answerFor('apply')}
          onClick={apply}
        >
          {chart.appliedAt ? 'Re-apply' : 'Apply this chart'}
        </ReasonedButton>
        {isOlder && layout.active === 1 && (
          <ReasonedButton
            reason={null}
            busy={working || start.busy}
            afterPress={start.answer}
            onClick={() => start.run(chart.id)}
          >
            New chart from {date}
          </ReasonedButton>
        )}
        <button type="button" className="btn" onClick={() => setOnTheWall(true)}>
          Project
        </button>
        {paper('the wall chart', 'seating-wall')}
        {paper('the substitute’s chart', 'seating-sub')}
      </ReasonLineToolbar>
      {clashes.length > 0 && (
        <Notice kind="warn">
          <b>These rules cannot all be met in this room.</b>
          {clashes.map(({ message }) => (
            <p key={message}>{message}</p>
          ))}
          <p>Nothing was changed. Add seats to the layout, or drop one of the rules.</p>
        </Notice>
      )}
      <ChartRoom
        {...room}
        assignments={assignments}
        flagged={new Set(violations.flatMap(({ studentIds }) => studentIds))}
        onMove={makeMove}
        answer={<RefusalHint sentence={answerFor('seat')} />}
      />
      <BrokenRules violations={violations} answerFor={answerFor} busy={busy} onKeep={keep} />
      <KeptRules kept={kept} answerFor={answerFor} busy={busy} onFlagAgain={flagAgain} />
      {onTheWall && (
        <ProjectorOverlay
          title={chart.name ?? 'Seating'}
          subtitle={`${layout.name} · front of the room first`}
          columns={[...new Set(layout.seats.map(({ row }) => row))].map((row) => ({
            key: String(row),
            label: `Row ${row + 1}`,
            names: layout.seats
              .filter((seat) => seat.row === row)
              .map(({ id }) => nameOf(childOn.get(id) ?? '') ?? '—'),
          }))}
          onClose={() => setOnTheWall(false)}
        />
      )}
    </>
  );
}
