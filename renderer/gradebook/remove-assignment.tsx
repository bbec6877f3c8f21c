import { useState } from 'react';
import type { Assignment, AssignmentRemovalPreview } from '#shared/gradebook/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { Panel } from '../common/panel';

interface RemoveAssignmentProps {
  assignment: Pick<Assignment, 'id' | 'name'>;
  /** Whether any category of the subject drops its lowest scores. */
  dropsLowest: boolean;
  onRemoved: () => void;
  onCancel: () => void;
}

const SAY_WHY =
  'Say why it is going. The reason is kept with the assignment, so the record says what happened.';

export function RemoveAssignmentDialog({
  assignment: { id, name },
  dropsLowest,
  onRemoved,
  onCancel,
}: RemoveAssignmentProps) {
  const preview = useLoad(IPC.gradePreviewVoidAssignment, { assignmentId: id });
  const [reason, setReason] = useState('');
  const typed = reason.trim() !== '';

  return (
    <Panel
      label="Removing an assignment"
      heading={`Remove “${name}”?`}
      startAt="removal-reason"
      refusal={typed ? null : { sentence: SAY_WHY, focus: 'removal-reason' }}
      confirm="Remove this assignment"
      onConfirm={async () => {
        await invokeMain(IPC.gradeVoidAssignment, { assignmentId: id, reason });
        onRemoved();
      }}
      cancel="Keep the assignment"
      onCancel={onCancel}
      changed={typed}
      leaveCheck={{
        title: 'Leave without removing?',
        detail: `The reason you typed goes with it, and “${name}” stays as it is.`,
        leaveLabel: 'Keep the assignment',
      }}
    >
      {preview.error !== null && <Notice kind="error">{preview.error}</Notice>}
      {preview.data && <Consequences preview={preview.data} dropsLowest={dropsLowest} />}
      {preview.error === null && !preview.data && <p className="waiting">Working out what this changes…</p>}
      <TextField
        id="removal-reason"
        label="Why are you removing it?"
        hint="Kept with the assignment, so the record says why it went."
        {...limitsOf(IPC.gradeVoidAssignment, 'reason')}
        value={reason}
        onChange={setReason}
      />
    </Panel>
  );
}

function countedSentence({ countedRemoved, notCounted }: AssignmentRemovalPreview): string {
  const counted =
    countedRemoved === 0
      ? 'No scores on it were counting towards an average.'
      : countedRemoved === 1
        ? '1 score that was counting towards an average stops counting.'
        : `${countedRemoved} scores that were counting towards an average stop counting.`;
  const others = [
    [notCounted.excused, 'excused'],
    [notCounted.notAssessed, 'not assessed'],
    [notCounted.missingExcluded, 'missing (not counting in this subject)'],
  ] as const;
  const list = others.filter(([count]) => count > 0).map((words) => words.join(' '));
  return list.length === 0
    ? counted
    : `${counted} Also removed, none of which were counting: ${list.join(', ')}.`;
}

function Consequences({ preview, dropsLowest }: { preview: AssignmentRemovalPreview; dropsLowest: boolean }) {
  const { changes, studentsChecked } = preview;
  return (
    <>
      <p>The scores stay in the record — they stop counting, and the column leaves the grid.</p>
      <p>{countedSentence(preview)}</p>
      <h3>
        {changes.length === 0
          ? `No child’s average changes (${studentsChecked} checked)`
          : `${changes.length} of ${studentsChecked} averages change`}
      </h3>
      {changes.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a long list is scrolled with the keyboard.
        <section className="grade-changes" aria-label="Averages that change" tabIndex={0}>
          <table className="list">
            <thead>
              <tr>
                <th scope="col">Student</th>
                <th scope="col">Now</th>
                <th scope="col">After</th>
              </tr>
            </thead>
            <tbody>
              {changes.map(({ studentId, studentName, before, after }) => (
                <tr key={studentId}>
                  <td>{studentName}</td>
                  <td>{before}</td>
                  <td>
                    <b>{after}</b>
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
        </section>
      )}
      {dropsLowest && (
        <p className="hint">
          This subject drops the lowest score, so an average can move even for a child who never sat this
          assignment — the drop moves onto a different score.
        </p>
      )}
    </>
  );
}
