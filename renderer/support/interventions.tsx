import { IPC } from '#shared/ipc/channels';
import { RTI_DECISIONS, type RtiDecision } from '#shared/support/kinds';
import type { Intervention } from '#shared/support/replies';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { CheckedForm, SendButton } from '../common/checked-form';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NoteDateHint, noteDate, notedOnIfEarlier } from '../common/note-date';
import type { SupportPlan } from './plan';

const DECISION_LABELS: Record<RtiDecision, string> = {
  continue: 'Continue',
  modify: 'Modify',
  exit: 'Exit',
  escalate: 'Escalate',
};

const NO_YEAR =
  'An intervention is recorded against a school year, and there is not one yet. Add it on the Year & classes screen.';

export function Interventions({ interventions, ...plan }: SupportPlan & { interventions: Intervention[] }) {
  const { studentId, yearId, actions } = plan;
  const { draft, field, emptied } = useDraft('intervention', { name: '', target: '' });
  const add = () => {
    if (!yearId) return;
    const { name, target } = draft;
    return actions.press('add intervention', () =>
      invokeMain(IPC.supportAddIntervention, {
        studentId,
        yearId,
        name: name.trim(),
        ...omitEmpty({ target }),
      }),
    );
  };

  return (
    <section className="card plan">
      <h2>Interventions</h2>
      <p className="hint">
        Progress notes are append-only. There is no edit here because there is none in the app — a timeline
        that can be rewritten afterwards is evidence of nothing.
      </p>
      {interventions.length === 0 && <p>None recorded.</p>}
      <ul className="rows">
        {interventions.map((intervention) => (
          <Timeline key={intervention.id} {...plan} intervention={intervention} />
        ))}
      </ul>
      <EntryForm
        inCard
        quiet
        refusal={yearId ? null : { sentence: NO_YEAR }}
        confirm="Add intervention"
        busy={actions.busy('add intervention')}
        afterPress={actions.answerFor('add intervention')}
        onSubmit={add}
        next={emptied()}
      >
        <div className="field-row">
          <TextField
            label="Intervention"
            {...field('name')}
            {...limitsOf(IPC.supportAddIntervention, 'name')}
          />
          <TextField
            label="Target"
            className="long"
            {...field('target')}
            {...limitsOf(IPC.supportAddIntervention, 'target')}
          />
        </div>
      </EntryForm>
    </section>
  );
}

function Timeline({ intervention, actions }: SupportPlan & { intervention: Intervention }) {
  const { id: interventionId, name, startDate, target, decision, decidedOn, notes } = intervention;
  const { press, answerFor, busy } = actions;
  const noting = `note-${interventionId}`;
  const { draft, field, change, emptied } = useDraft(noting, { text: '', begunOn: '' });
  const body = draft.text.trim();
  const { id, value } = field('text');
  const addNote = () =>
    press(noting, () =>
      invokeMain(IPC.supportAddProgressNote, { interventionId, body, ...notedOnIfEarlier(draft.begunOn) }),
    );
  const decide = (decision: RtiDecision) =>
    press(`${decision} ${interventionId}`, () =>
      invokeMain(IPC.supportDecideIntervention, { interventionId, decision }),
    );

  return (
    <li className="record timeline">
      <p>
        <b>{name}</b>{' '}
        <span className="hint">
          started {startDate}
          {target && ` · ${target}`}
        </span>{' '}
        {decision && (
          <span className="tag">
            {decision} {decidedOn}
          </span>
        )}
      </p>
      <ul>
        {notes.map((note) => (
          <li key={note.id}>
            <span className="hint dates">{note.notedOn}</span> <span>{note.body}</span>
          </li>
        ))}
      </ul>
      <CheckedForm
        refusal={body ? null : { sentence: 'Write the note first.', focus: id }}
        busy={busy(noting)}
        afterPress={answerFor(noting)}
        onSend={addNote}
        next={emptied()}
      >
        <ReasonLineToolbar>
          <input
            id={id}
            aria-label={`Progress note for ${name}`}
            placeholder="Progress note"
            value={value}
            onChange={({ target: { value: text } }) =>
              change((now) => ({ text, begunOn: noteDate(text, now.begunOn) }))
            }
          />
          <SendButton className="btn" waitsForPress afterPress={answerFor(noting)}>
            Add note
          </SendButton>
          <div className="toolbar decisions">
            {RTI_DECISIONS.map((word) => (
              <ReasonedButton
                key={word}
                reason={null}
                afterPress={answerFor(`${word} ${interventionId}`)}
                onClick={() => decide(word)}
              >
                {DECISION_LABELS[word]}
              </ReasonedButton>
            ))}
          </div>
        </ReasonLineToolbar>
        <NoteDateHint begunOn={draft.begunOn} />
      </CheckedForm>
    </li>
  );
}
