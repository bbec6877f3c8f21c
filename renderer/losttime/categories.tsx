import { IPC } from '#shared/ipc/channels';
import type { LostTimeCategory } from '#shared/losttime/replies';
import { countEntries } from '#shared/losttime/totals';
import { ReasonedButton } from '../common/buttons';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { usePress } from '../common/press';
import { RecordRow } from '../common/record-row';

interface LostTimeCategoriesProps {
  categories: readonly LostTimeCategory[];
  reload: () => Promise<unknown>;
}

/** Edits the categories, which are the chips of this screen and of the live lesson. */
export function LostTimeCategories({ categories, reload }: LostTimeCategoriesProps) {
  const { press, busy, answerFor } = usePress(reload);
  const { draft, field, emptied } = useDraft('category', { name: '' });
  const add = () => press('add', () => invokeMain(IPC.lostTimeCreateCategory, draft));

  return (
    <section className="card">
      <EntryForm
        inCard
        confirm="Add"
        busy={busy('add')}
        afterPress={answerFor('add')}
        onSubmit={add}
        next={emptied()}
      >
        <TextField
          label="Add a category"
          {...limitsOf(IPC.lostTimeCreateCategory, 'name')}
          required="Name the category and this will add it."
          {...field('name')}
        />
      </EntryForm>
      <ul className="rows after-rows">
        {categories.map(({ id, name, active, entries }) => (
          <RecordRow
            key={id}
            about={
              <>
                <b>{name}</b> {!active && <span className="tag">retired</span>}
                <p className="hint">{countEntries(entries)}</p>
              </>
            }
          >
            <ReasonedButton
              className="btn in-row"
              aria-label={`${active ? 'Retire' : 'Bring back'} ${name}`}
              reason={null}
              busy={busy(id)}
              afterPress={answerFor(id)}
              onClick={() =>
                press(id, () => invokeMain(IPC.lostTimeUpdateCategory, { categoryId: id, active: !active }))
              }
            >
              {active ? 'Retire' : 'Bring back'}
            </ReasonedButton>
          </RecordRow>
        ))}
      </ul>
    </section>
  );
}
