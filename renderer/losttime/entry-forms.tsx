import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { minutesFault } from '#shared/losttime/limits';
import type { LostTimeCategory, LostTimeEntry } from '#shared/losttime/replies';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NumberField } from '../common/number-fields';
import { usePress } from '../common/press';

interface EntryFormProps {
  entry: LostTimeEntry;
  /** Such as "the 10 min on 2026-10-11". */
  what: string;
  onClose: () => void;
  reload: () => Promise<unknown>;
}

export function CorrectEntry({
  entry,
  what,
  categories,
  onClose,
  reload,
}: EntryFormProps & { categories: readonly LostTimeCategory[] }) {
  const { press, busy, answerFor } = usePress(reload);
  const existing = String(entry.minutes);
  const [minutes, setMinutes] = useState(existing);
  const [categoryId, setCategoryId] = useState(entry.categoryId ?? '');
  // An interruption that was timed live can be shorter or longer than the teacher may enter. So the minutes are checked and
  // sent only if she changes them.
  const isChanged = minutes !== existing;

  const save = async () => {
    const saved = await press('save', () =>
      invokeMain(IPC.lostTimeUpdate, {
        entryId: entry.id,
        ...(isChanged && { minutes: Number(minutes) }),
        ...(categoryId && { categoryId }),
      }),
    );
    if (saved) onClose();
  };
  return (
    <EntryForm
      inCard
      confirm="Save changes"
      busy={busy()}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{
        startAt: `minutes-${entry.id}`,
        leave: 'Cancel',
        onLeave: onClose,
        label: `Correcting ${what}`,
      }}
    >
      <div className="field-row">
        <NumberField
          id={`minutes-${entry.id}`}
          label="Minutes"
          required
          fault={minutes && isChanged ? minutesFault(Number(minutes)) : null}
          value={minutes}
          onChange={setMinutes}
        />
        <ChoiceField
          id={`category-${entry.id}`}
          label="Category"
          {...(!entry.categoryId && { choose: CHOOSE })}
          value={categoryId}
          options={categories
            .filter(({ id, active }) => active || id === entry.categoryId)
            .map(({ id, name }) => ({ value: id, label: name }))}
          onChange={setCategoryId}
        />
      </div>
    </EntryForm>
  );
}

export function VoidEntry({ entry, what, onClose, reload }: EntryFormProps) {
  const { press, busy, answerFor } = usePress(reload);
  const [reason, setReason] = useState('');
  const remove = async () => {
    if (await press('void', () => invokeMain(IPC.lostTimeVoid, { entryId: entry.id, reason }))) onClose();
  };
  return (
    <EntryForm
      inCard
      confirm="Void this entry"
      busy={busy()}
      afterPress={answerFor('void')}
      onSubmit={remove}
      opened={{ startAt: `reason-${entry.id}`, leave: 'Cancel', onLeave: onClose, label: `Voiding ${what}` }}
    >
      <TextField
        id={`reason-${entry.id}`}
        label="Why is this being removed?"
        {...limitsOf(IPC.lostTimeVoid, 'reason')}
        required="Say why it is being voided. The entry stays on the record with your reason beside it."
        value={reason}
        onChange={setReason}
      />
    </EntryForm>
  );
}
