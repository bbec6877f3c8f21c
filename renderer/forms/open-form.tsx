import { type ReactNode, useState } from 'react';
import type { ListedForm } from '#shared/forms/replies';
import { completionOf } from '#shared/forms/status';
import { IPC } from '#shared/ipc/channels';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { DocumentExit, ExitPair } from '../common/document-exit';
import { useLoad } from '../common/load';
import { Notice } from '../common/notice';
import { usePress } from '../common/press';
import { type Destination, describeSet } from '../common/print-or-save';
import { SubPageHead } from '../common/sub-page-head';
import { FormCompletionBar, whatItAsks } from './about-form';
import { Checklist, useMarks } from './checklist';
import { EditForm, RemoveForm } from './correct-form';
import { OutstandingNames } from './outstanding-names';
import { noSlipsReason } from './slips';

interface OpenFormProps {
  form: ListedForm;
  onChanged: () => Promise<unknown>;
  onDone: (sentence: string) => void;
  /** Shows whether a document was printed or saved. */
  onDelivered: (sentence: string) => void;
  onBack: () => void;
  /** The messages of the screen. */
  children: ReactNode;
}

/** Shows one form: who has returned it, and the papers for those who have not. */
export function OpenForm({ form, onChanged, onDone, onDelivered, onBack, children }: OpenFormProps) {
  const formId = form.id;
  const loaded = useLoad(IPC.formsRoster, { formId });
  const reload = () => Promise.all([loaded.reload(), onChanged()]);
  const marks = useMarks(formId, loaded.data?.roster, reload);
  const actions = usePress(reload);
  const [isRemoving, setRemoving] = useState(false);
  const { entries } = marks;
  const reached = entries && completionOf(entries);
  const correcting = { form, onChanged: reload, onDone };

  const markAll = async () => {
    const isDone = await actions.press('all', async () => {
      await invokeMain(IPC.formsMarkAllReturned, { formId });
      onDone('Everyone still outstanding is marked returned.');
    });
    if (isDone) marks.forget();
  };
  const sendSlips = (delivery: Destination) =>
    actions.press(delivery, async () => {
      const run = await invokeMain(IPC.formsBatchReminders, { formId, output: 'combined', delivery });
      const sentence = describeSet('Reminder slips', delivery, run);
      if (run.delivered) onDelivered(sentence);
      else actions.say(delivery, sentence);
    });

  return (
    <>
      <SubPageHead back="All forms" onBack={onBack} title={form.title}>
        {reached && <FormCompletionBar {...reached} />}
      </SubPageHead>
      <div className="stack">
        {children}
        {loaded.error && <Notice kind="error">{loaded.error}</Notice>}
        <div>
          <p>
            Sent {form.sentDate} · due {form.dueDate}
            {whatItAsks(form)}
          </p>
          {form.note && <p className="hint words">{form.note}</p>}
        </div>
        <ReasonLineToolbar
          note={
            <>
              Space toggles a row. <kbd>r</kbd> returned · <kbd>e</kbd> excused · <kbd>n</kbd> not applicable.
            </>
          }
        >
          <ReasonedButton
            reason={null}
            busy={actions.busy()}
            afterPress={actions.answerFor('all')}
            onClick={markAll}
          >
            Mark all returned
          </ReasonedButton>
          <span className="pair">
            <DocumentExit
              what="the outstanding list"
              templateId="form-outstanding"
              params={{ formId }}
              busy={actions.busy()}
              onDelivered={onDelivered}
            />
          </span>
          <span className="pair">
            <ExitPair
              what="the reminder slips"
              reason={reached ? noSlipsReason(reached) : null}
              waitsForPress
              busy={actions.busy()}
              answerFor={actions.answerFor}
              onPress={sendSlips}
            />
          </span>
        </ReasonLineToolbar>
        <div className="open-form">
          {entries && <Checklist {...marks} entries={entries} overdue={form.overdue} />}
          <div className="stack">
            {entries && <OutstandingNames entries={entries} />}
            <Disclosure title="Change this form">
              <EditForm {...correcting} />
            </Disclosure>
            {isRemoving ? (
              <RemoveForm {...{ form, onChanged, onDone }} onClose={() => setRemoving(false)} />
            ) : (
              <button
                type="button"
                className="btn"
                id="remove-form"
                disabled={actions.busy()}
                onClick={() => setRemoving(true)}
              >
                Remove this form…
              </button>
            )}
          </div>
        </div>
      </div>
    </>
  );
}
