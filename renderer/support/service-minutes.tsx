/*
 * Shows a student's weekly service minutes as rows that can be removed, with a form below that
 * adds one. Both go through the shared `actions`: press runs the call under a key, and answerFor
 * and busy look up its state by that same key, which is the row's id for a removal and 'add
 * service' for the form. The rows come from props and are not edited here, so a change shows once
 * the parent passes new services.
 */
import { IPC } from '#shared/ipc/channels';
import type { ServiceMinutes } from '#shared/support/replies';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NumberField } from '../common/number-fields';
import { RecordRow } from '../common/record-row';
import type { SupportPlan } from './plan';

export function ServiceMinutesCard({
  services,
  studentId,
  actions,
}: SupportPlan & { services: ServiceMinutes[] }) {
  const { press, answerFor, busy } = actions;
  // Minutes are drafted as text, starting at '30', and become a number when the form is submitted.
  const { draft, field, emptied } = useDraft('service', { label: '', minutes: '30' });
  const add = () =>
    press('add service', () => {
      // Turns '30' into 30 for the call. An empty text would become 0 and a non-numeric one NaN,
      // so the range rests on the limits given to the field, which are read from this same
      // channel.
      const minutesPerWeek = Number(draft.minutes);
      return invokeMain(IPC.supportSetService, { studentId, label: draft.label.trim(), minutesPerWeek });
    });

  return (
    <section className="card plan">
      <h2>Service minutes</h2>
      {services.length === 0 && <p>None recorded.</p>}
      <ul className="rows wordy">
        {services.map(({ id, label, minutesPerWeek }) => (
          <RecordRow
            key={id}
            about={
              <>
                <bdi>{label}</bdi> — {minutesPerWeek} min/week
              </>
            }
          >
            <ReasonedButton
              className="btn in-row"
              reason={null}
              afterPress={answerFor(id)}
              onClick={() => press(id, () => invokeMain(IPC.supportRemoveService, { id }))}
            >
              Remove
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
      <EntryForm
        inCard
        quiet
        confirm="Add service"
        busy={busy('add service')}
        afterPress={answerFor('add service')}
        onSubmit={add}
        next={emptied({ label: '' })}
      >
        <div className="field-row">
          <TextField label="Service" {...field('label')} {...limitsOf(IPC.supportSetService, 'label')} />
          <NumberField
            label="Minutes / week"
            {...field('minutes')}
            {...limitsOf(IPC.supportSetService, 'minutesPerWeek')}
          />
        </div>
      </EntryForm>
    </section>
  );
}
