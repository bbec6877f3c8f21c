import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { invokeMain } from '../common/client';
import type { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import type { FormRefusal } from '../common/missing-fields';
import { usePress } from '../common/press';

/**
 * The empty form. The ids of its fields are made from these keys: `add-first`, to which other screens lead, and `add-last`.
 */
export const NOBODY = { first: '', last: '' };

interface AddStudentProps {
  typed: ReturnType<typeof useDraft<typeof NOBODY>>;
  refusal: FormRefusal | null;
  /** The class that the child is added to. Always set if there is no `refusal`. */
  place: { yearId: string; sectionId: string } | null | undefined;
  onAdded: () => Promise<unknown>;
}

export function AddStudent({ typed, refusal, place, onAdded }: AddStudentProps) {
  const { press, answerFor, busy } = usePress<'add-student'>(onAdded);
  const { draft, field, emptied } = typed;
  const addStudentSubmit = () =>
    press('add-student', () =>
      invokeMain(IPC.studentCreate, {
        first_name: draft.first.trim(),
        last_name: draft.last.trim(),
        ...place,
        joinDate: todayIso(),
      }),
    );
  return (
    <EntryForm
      title="Add a student"
      refusal={refusal}
      waitsForPress={!place}
      confirm="Add student"
      busy={busy('add-student')}
      afterPress={answerFor('add-student')}
      onSubmit={addStudentSubmit}
      next={emptied()}
    >
      <div className="beside">
        <TextField label="First name" {...limitsOf(IPC.studentCreate, 'first_name')} {...field('first')} />
        <TextField
          label="Last name"
          {...limitsOf(IPC.studentCreate, 'last_name')}
          hint="Optional — a first name is enough to add someone."
          {...field('last')}
        />
      </div>
    </EntryForm>
  );
}
