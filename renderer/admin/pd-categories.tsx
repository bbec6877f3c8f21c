import { formatHours } from '#shared/admin/pd';
import type { CategoryTotal } from '#shared/admin/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { Disclosure } from '../common/disclosure';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { usePress } from '../common/press';

interface PdCategoriesProps {
  /** Only the categories that have hours. */
  totals: CategoryTotal[];
  reload: () => Promise<unknown>;
}

export function PdCategories({ totals, reload }: PdCategoriesProps) {
  const { press, busy, answerFor } = usePress(reload);
  const { draft, field, emptied } = useDraft('pd-new', { category: '' });
  const name = draft.category;
  const add = () => press('add', () => invokeMain(IPC.pdCreateCategory, { name }));
  return (
    <Disclosure title="Categories">
      <EntryForm
        inCard
        refusal={
          name.trim()
            ? null
            : { sentence: 'Name the category and this will add it.', focus: field('category').id }
        }
        waitsForPress
        confirm="Add"
        busy={busy('add')}
        afterPress={answerFor('add')}
        onSubmit={add}
        next={emptied()}
      >
        <TextField label="New category" {...limitsOf(IPC.pdCreateCategory, 'name')} {...field('category')} />
      </EntryForm>
      <ul className="rows">
        {totals.map(({ category, hoursHundredths, entries }) => (
          <li key={category}>
            <b>{category}</b>
            <span className="hint">
              {formatHours(hoursHundredths)} h over {entries} {entries === 1 ? 'entry' : 'entries'}
            </span>
          </li>
        ))}
      </ul>
    </Disclosure>
  );
}
