import type { Round } from '#shared/conferences/replies';
import { IPC } from '#shared/ipc/channels';
import type { SchoolYear } from '#shared/year/replies';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import { NumberField } from '../common/number-fields';
import { usePress } from '../common/press';

interface NewRoundProps {
  year: SchoolYear;
  /** Returns to the round that was on the screen. Undefined if there was none. */
  onLeave: (() => void) | undefined;
  onCreated: (round: Round) => Promise<void>;
}

/** The form for a new round of conferences: its days, and the length of its slots. */
export function NewRound({ year, onLeave, onCreated }: NewRoundProps) {
  const { draft, field } = useDraft('new-round', { name: '', from: '', to: '', slot: '15', buffer: '0' });
  const { press, busy, answerFor } = usePress<'create'>();
  /** The dates of a round cannot be changed later, so a mistyped year is caught here. */
  const otherYear = (date: string) =>
    date && (date.slice(0, 4) < year.start_date.slice(0, 4) || date.slice(0, 4) > year.end_date.slice(0, 4))
      ? `This school year runs from ${year.start_date} to ${year.end_date}. Check the year you typed.`
      : null;
  const create = () =>
    press('create', async () => {
      const { round } = await invokeMain(IPC.conferenceCreateRound, {
        yearId: year.id,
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
      opened={onLeave && { startAt: field('name').id, leave: 'Never mind', onLeave }}
    >
      <TextField
        label="Name"
        hint="Example: Fall 2026"
        {...field('name')}
        longest={limitsOf(IPC.conferenceCreateRound, 'name').longest}
      />
      <div className="field-row">
        <DateField label="First day" fault={otherYear(draft.from)} {...field('from')} />
        <DateField
          label="Last day"
          notBefore={field('from').id}
          fault={otherYear(draft.to)}
          {...field('to')}
        />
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
