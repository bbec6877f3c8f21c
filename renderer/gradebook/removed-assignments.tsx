import { useState } from 'react';
import type { RemovedAssignmentRow } from '#shared/gradebook/replies';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { CHOOSE, ChoiceField } from '../common/fields';
import { useKeepPreviousData, useLoad } from '../common/load';
import { useMessageFor } from '../common/notice';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';

interface RemovedAssignmentsProps {
  subjectId: string;
  gradingPeriodId: string;
  periods: readonly { id: string; label: string }[];
}

/**
 * The assignments that were removed from this grading period. Renders nothing if there are none, unless there is a message.
 */
export function RemovedAssignments({ subjectId, gradingPeriodId, periods }: RemovedAssignmentsProps) {
  const loaded = useLoad(IPC.gradeRemovedAssignments, { subjectId, gradingPeriodId });
  const removed = useKeepPreviousData(loaded)?.assignments ?? [];
  const [message, setMessage] = useMessageFor(`${subjectId} ${gradingPeriodId}`);
  const [chosen, setChosen] = useState<Record<string, string>>({});
  const { press, answerFor, busy } = usePress(loaded.reload);
  const otherPeriods = periods.filter(({ id }) => id !== gradingPeriodId);

  if (removed.length === 0 && message === null) return null;

  const file = ({ id, name }: RemovedAssignmentRow, period: { id: string; label: string }) => {
    setMessage(null);
    void press(id, async () => {
      await invokeMain(IPC.gradeMoveAssignmentPeriod, { assignmentId: id, gradingPeriodId: period.id });
      setMessage(
        `“${name}” is filed under ${period.label} now. It is still removed, and its scores are still on the record.`,
      );
    });
  };

  return (
    <section className="card">
      <h2>Removed assignments</h2>
      <p className="hint">
        These were removed from this grading period. Their scores stay on the record and stopped counting.
        They keep their grading period so the record stays whole — which is why a grading period holding one
        cannot be removed until they are moved.
      </p>
      {message !== null && <p role="status">{message}</p>}
      <ul className="rows">
        {removed.map((assignment) => {
          const { id, name, voidedAt, voidReason, scoreCount } = assignment;
          const target = otherPeriods.find((period) => period.id === chosen[id]);
          return (
            <RecordRow
              key={id}
              about={
                <>
                  <b>{name}</b>{' '}
                  <span className="hint">
                    removed {voidedAt.slice(0, 10)} · {scoreCount} {scoreCount === 1 ? 'score' : 'scores'}{' '}
                    kept
                  </span>
                  <p className="hint">{voidReason}</p>
                </>
              }
            >
              {otherPeriods.length > 0 && (
                <>
                  <ChoiceField
                    id={`move-${id}`}
                    label="Move to"
                    inline
                    choose={CHOOSE}
                    options={otherPeriods.map((period) => ({ value: period.id, label: period.label }))}
                    value={target?.id ?? ''}
                    onChange={(period) => setChosen((before) => ({ ...before, [id]: period }))}
                  />
                  <ReasonedButton
                    className="btn in-row"
                    reason={target ? null : 'Choose which grading period it should be filed under.'}
                    waitsForPress
                    focusOnRefusal={`move-${id}`}
                    busy={busy(id)}
                    afterPress={answerFor(id)}
                    onClick={() => target && file(assignment, target)}
                  >
                    File it there
                  </ReasonedButton>
                </>
              )}
            </RecordRow>
          );
        })}
      </ul>
    </section>
  );
}
