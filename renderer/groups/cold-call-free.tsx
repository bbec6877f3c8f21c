import { useState } from 'react';
import type { ColdCallFreeWindow } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { DateField, TextField } from '../common/fields';
import { useKeepUnsavedRows } from '../common/keep-unsaved-rows';
import { limitsOf } from '../common/limits';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { type Press, useOwnPress, usePress } from '../common/press';
import { RecordRow } from '../common/record-row';
import { useSteadyOrder } from '../common/steady-order';
import { StudentChoice } from '../common/student-choice';
import type { ClassInView } from './view';

/** The days on which a child is not drawn in the fair picker. Only the teacher ever sees them. */
export function ColdCallFree({
  sectionId,
  roster,
  nameOf,
  onSpared,
}: ClassInView & { onSpared: () => Promise<void> }) {
  const { data, error, reload } = useLoad(IPC.coldCallList, { sectionId });
  const { rows, list } = useKeepUnsavedRows(useSteadyOrder(data?.windows) ?? []);
  const actions = usePress(() => Promise.all([reload(), onSpared()]));
  const { press, answerFor, busy } = actions;
  const nobody = { studentId: '', from: todayIso(), until: '', note: '' };
  const { draft, field, emptied } = useDraft('spared', nobody, sectionId);
  const { from, until, note } = draft;
  // Ignores a chosen child who is no longer in the list of children.
  const studentId = nameOf(draft.studentId) ? draft.studentId : '';

  const add = () =>
    press('add', () => {
      const dates = { from, until: until || null };
      return invokeMain(IPC.coldCallAdd, { studentId, sectionId, ...dates, ...omitEmpty({ note }) });
    });

  return (
    <section className="card stack">
      <h2>Cold-call-free</h2>
      <p className="hint">
        A dated window, not a permanent flag — so a child excluded this month is back in the hat next month
        without anyone having to remember. Only you ever see this.
      </p>
      {error && <Notice kind="error">{error}</Notice>}
      <EntryForm
        inCard
        refusal={
          studentId
            ? null
            : {
                sentence: 'Choose the child first — a window keeps one child out of the hat.',
                focus: field('studentId').id,
              }
        }
        waitsForPress
        confirm="Add window"
        busy={busy('add')}
        afterPress={answerFor('add')}
        onSubmit={add}
        next={emptied({ until: '', note: '' })}
      >
        <div className="field-row">
          <StudentChoice students={roster} {...field('studentId')} />
          <DateField label="From" required {...field('from')} />
          <DateField label="Until (blank = open-ended)" notBefore={field('from').id} {...field('until')} />
          <TextField label="Reason (private)" {...field('note')} {...limitsOf(IPC.coldCallAdd, 'note')} />
        </div>
      </EntryForm>
      {data?.windows.length === 0 && <p className="hint">Nobody is cold-call-free.</p>}
      <ul className="rows" ref={list}>
        {rows.map((window) => (
          <WindowRow
            key={window.id}
            window={{ ...window, studentName: nameOf(window.studentId) ?? window.studentName }}
            actions={actions}
          />
        ))}
      </ul>
    </section>
  );
}

interface WindowRowProps {
  window: ColdCallFreeWindow;
  actions: Press;
}

function WindowRow({ window, actions }: WindowRowProps) {
  const [correcting, setCorrecting] = useState(false);
  const { id, studentName, from, until, note } = window;
  const { press, answerFor, busy } = actions;
  return (
    <RecordRow
      about={
        <>
          <bdi>{studentName}</bdi> · {from} to {until ?? 'open-ended'}
          {note && <span className="hint"> · {note}</span>}
        </>
      }
      instead={
        correcting && <Correction window={window} actions={actions} onLeave={() => setCorrecting(false)} />
      }
    >
      <button
        type="button"
        className="btn in-row"
        aria-label={`Correct ${studentName}'s cold-call-free window…`}
        onClick={() => setCorrecting(true)}
      >
        Correct the dates…
      </button>
      <ReasonedButton
        className="btn in-row"
        aria-label={`Remove ${studentName}'s cold-call-free window`}
        reason={null}
        busy={busy(id)}
        afterPress={answerFor(id)}
        onClick={() => press(id, () => invokeMain(IPC.coldCallRemove, { id }))}
      >
        Remove
      </ReasonedButton>
    </RecordRow>
  );
}

type CorrectionProps = WindowRowProps & { onLeave: () => void };

function Correction({ window, actions, onLeave }: CorrectionProps) {
  const { id, studentName } = window;
  const { press, answerFor, busy } = useOwnPress(actions);
  const stored = { from: window.from, until: window.until ?? '', note: window.note ?? '' };
  const { draft, field } = useDraft(`window-${id}`, stored);
  const note = draft.note.trim();
  const changes = {
    ...(draft.from !== stored.from && { from: draft.from }),
    ...(draft.until !== stored.until && { until: draft.until || null }),
    ...(note !== stored.note && { note: note || null }),
  };

  const save = async () => {
    if (Object.keys(changes).length === 0) return onLeave();
    const saved = await press('save', () => invokeMain(IPC.coldCallUpdate, { id, ...changes }));
    if (saved) onLeave();
  };
  return (
    <EntryForm
      inCard
      opened={{
        startAt: field('from').id,
        leave: 'Leave it as it is',
        onLeave,
        label: `Correcting ${studentName}'s window`,
      }}
      confirm="Save these dates"
      busy={busy('save')}
      afterPress={answerFor('save')}
      onSubmit={save}
    >
      <p className="hint">
        This window keeps <b>{studentName}</b> out of the picker while it runs. Correcting the dates changes
        who is called on from now on; it does not rewrite any pick already made.
      </p>
      <div className="field-row">
        <DateField label="From" required {...field('from')} />
        <DateField
          label="Until"
          hint="Leave it empty for open-ended."
          notBefore={field('from').id}
          {...field('until')}
        />
        <TextField label="Reason (private)" {...field('note')} {...limitsOf(IPC.coldCallUpdate, 'note')} />
      </div>
    </EntryForm>
  );
}
