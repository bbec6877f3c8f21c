import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { RTI_DECISIONS, type RtiDecision } from '#shared/support/kinds';
import type { Intervention } from '#shared/support/replies';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { CheckedForm, SendButton } from '../common/checked-form';
import { invokeMain } from '../common/client';
import { useDraft, whereTyped } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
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
  const { draft, field, change } = useDraft('intervention', { name: '', target: '' });
  const add = () => {
    if (!yearId) return;
    void actions.press('add intervention', async () => {
      const { name, target } = draft;
      await invokeMain(IPC.supportAddIntervention, {
        studentId,
        yearId,
        name: name.trim(),
        ...whereTyped({ target }),
      });
      change({ name: '', target: '' });
    });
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
  const [text, setText] = useState('');
  const noting = `note-${interventionId}`;
  const addNote = () =>
    press(noting, async () => {
      await invokeMain(IPC.supportAddProgressNote, { interventionId, body: text.trim() });
      // The next note may be under way by now.
      setText((now) => (now.startsWith(text) ? now.slice(text.length) : now));
    });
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
        {notes.map(({ id, notedOn, body }) => (
          <li key={id}>
            <span className="hint dates">{notedOn}</span> <span>{body}</span>
          </li>
        ))}
      </ul>
      <CheckedForm
        refusal={text.trim() ? null : { sentence: 'Write the note first.', focus: noting }}
        busy={busy(noting)}
        onSend={addNote}
      >
        <ReasonLineToolbar>
          <input
            id={noting}
            aria-label={`Progress note for ${name}`}
            placeholder="Progress note"
            value={text}
            onChange={(event) => setText(event.target.value)}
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
      </CheckedForm>
    </li>
  );
}
