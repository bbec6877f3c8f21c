import type { Round } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { NumberField } from '../common/number-fields';
import { usePress } from '../common/press';
import { stillNeeds } from '../common/refusal';

interface NewRoundProps {
  yearId: string;
  onCreated: (round: Round) => Promise<void>;
}

/** When the families come, and how the evenings are cut into slots. */
export function NewRound({ yearId, onCreated }: NewRoundProps) {
  const { draft, field } = useDraft('new-round', { name: '', from: '', to: '', slot: '15', buffer: '0' });
  const { press, busy, answerFor } = usePress<'create'>();
  const create = () =>
    press('create', async () => {
      const { round } = await invokeMain(IPC.conferenceCreateRound, {
        yearId,
        name: draft.name,
        fromDate: draft.from,
        toDate: draft.to,
        slotMinutes: Number(draft.slot),
        bufferMinutes: Number(draft.buffer),
      });
      await onCreated(round);
    });

  return (
    <EntryForm
      title="New round"
      refusal={stillNeeds('This round', [
        { missing: !draft.name.trim(), words: 'a name', field: field('name').id },
        { missing: !draft.from, words: 'a first day', field: field('from').id },
        { missing: !draft.to, words: 'a last day', field: field('to').id },
      ])}
      confirm="Create round"
      busy={busy()}
      afterPress={answerFor('create')}
      onSubmit={create}
    >
      <TextField
        label="Name"
        hint="Example: Fall 2026"
        {...field('name')}
        longest={limitsOf(IPC.conferenceCreateRound, 'name').longest}
      />
      <div className="field-row">
        <DateField label="First day" {...field('from')} />
        <DateField label="Last day" notBefore={field('from').id} {...field('to')} />
      </div>
      <div className="field-row">
        <NumberField
          label="Slot minutes"
          {...field('slot')}
          {...limitsOf(IPC.conferenceCreateRound, 'slotMinutes')}
        />
        <NumberField
          label="Buffer minutes"
          hint="Between one slot and the next"
          {...field('buffer')}
          {...limitsOf(IPC.conferenceCreateRound, 'bufferMinutes')}
        />
      </div>
    </EntryForm>
  );
}
