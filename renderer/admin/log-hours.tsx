import { parseHours } from '#shared/admin/pd';
import type { PdCategory } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { invokeMain } from '../common/client';
import { omitEmpty, useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { CHOOSE, ChoiceField, DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { stillNeeds } from '../common/missing-fields';
import type { Press } from '../common/press';
import type { TabProps } from './tab-props';

/** The props of those parts of the “PD hours” tab that change data. */
export interface Changes {
  actions: Press;
  onDone: TabProps['onDone'];
  reload: () => Promise<unknown>;
}

/** Cleared after each entry. Date, category and provider stay for the next one: a conference has more than one session. */
const CLEARED = { hours: '', topic: '' };

export function LogHours({
  categories,
  actions: { press, busy, answerFor },
  onDone,
}: Changes & { categories: PdCategory[] }) {
  const { draft, field, emptied } = useDraft('pd', {
    ...CLEARED,
    date: todayIso(),
    category: null as string | null,
    provider: '',
  });
  const { date, hours, provider, topic } = draft;
  // The first category, until the teacher chooses another or none.
  const category = draft.category ?? categories[0]?.name ?? '';
  const hoursHundredths = parseHours(hours);
  const { max: most = 0 } = limitsOf(IPC.pdAddEntry, 'hoursHundredths');

  const needs = stillNeeds('This', [
    { missing: !hours.trim(), words: 'how many hours it was', field: field('hours').id },
    { missing: !category, words: 'a category', field: field('category').id },
  ]);
  const refusal =
    needs ??
    (hoursHundredths
      ? null
      : {
          sentence: 'Hours are a number, to two decimal places — 1.5 for an hour and a half.',
          focus: field('hours').id,
        });
  const log = () =>
    press('log', async () => {
      if (!hoursHundredths) return;
      const more = omitEmpty({ provider, topic });
      await invokeMain(IPC.pdAddEntry, { date, hoursHundredths, category, ...more });
      onDone('Logged.');
    });

  return (
    <EntryForm
      title="Add hours"
      refusal={refusal}
      waitsForPress
      confirm="Log it"
      busy={busy('log')}
      afterPress={answerFor('log')}
      onSubmit={log}
      next={emptied(CLEARED)}
    >
      <div className="field-row">
        <DateField label="Date" {...field('date')} {...limitsOf(IPC.pdAddEntry, 'date')} />
        <TextField
          label="Hours"
          hint="Example: 1.5"
          fault={(hoursHundredths ?? 0) > most ? `One entry holds ${most / 100} hours at most.` : null}
          {...field('hours')}
        />
        <ChoiceField
          label="Category"
          choose={CHOOSE}
          options={categories.map(({ name }) => ({ value: name, label: name }))}
          {...field('category')}
          value={category}
        />
        <TextField label="Provider" {...field('provider')} {...limitsOf(IPC.pdAddEntry, 'provider')} />
        <TextField label="Topic" {...field('topic')} {...limitsOf(IPC.pdAddEntry, 'topic')} />
      </div>
    </EntryForm>
  );
}
