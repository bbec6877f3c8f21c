import { useState } from 'react';
import type { Form } from '#shared/forms/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CheckField, DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { usePress } from '../common/press';

interface CorrectionProps {
  form: Form;
  onChanged: () => Promise<unknown>;
  onDone: (sentence: string) => void;
}

export function EditForm({ form, onChanged, onDone }: CorrectionProps) {
  const { press, busy, answerFor } = usePress(onChanged);
  const { draft, field, change } = useDraft('edit-form', {
    title: form.title,
    dueDate: form.dueDate,
    needsSignature: form.needsSignature,
  });
  const save = () =>
    press('save', async () => {
      await invokeMain(IPC.formsUpdate, { formId: form.id, ...draft });
      onDone('Form updated.');
    });
  const { dueDate } = draft;
  return (
    <EntryForm
      inCard
      quiet
      confirm="Save changes"
      busy={busy('save')}
      afterPress={answerFor('save')}
      onSubmit={save}
    >
      <div className="field-row">
        <TextField
          label="Title"
          {...field('title')}
          {...limitsOf(IPC.formsUpdate, 'title')}
          required="The form needs a name before it can be saved."
        />
        <DateField
          label="Due back"
          required
          fault={dueDate && dueDate < form.sentDate ? 'A form cannot be due before it goes home.' : null}
          {...field('dueDate')}
        />
      </div>
      <CheckField
        label="Needs a signature"
        checked={draft.needsSignature}
        onChange={(ticked) => change({ needsSignature: ticked })}
      />
    </EntryForm>
  );
}

export function RemoveForm({ form, onChanged, onDone, onClose }: CorrectionProps & { onClose: () => void }) {
  const { press, busy, answerFor } = usePress(onChanged);
  const [reason, setReason] = useState('');
  const remove = () =>
    press('remove', async () => {
      await invokeMain(IPC.formsVoid, { formId: form.id, reason });
      onDone('Form removed.');
    });
  return (
    <EntryForm
      title={`Remove “${form.title}”?`}
      confirm="Remove this form"
      busy={busy('remove')}
      afterPress={answerFor('remove')}
      onSubmit={remove}
      opened={{ startAt: 'remove-form-reason', leave: 'Never mind', onLeave: onClose }}
    >
      <TextField
        id="remove-form-reason"
        label="Why is this being removed?"
        {...limitsOf(IPC.formsVoid, 'reason')}
        required="Say why it is being removed. The record keeps your reason, so what was already sent home still makes sense."
        value={reason}
        onChange={setReason}
      />
    </EntryForm>
  );
}
