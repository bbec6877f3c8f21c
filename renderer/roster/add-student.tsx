import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { todayIso } from '#shared/time';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { FIELD } from '../common/focus';
import { limitsOf } from '../common/limits';
import { usePress } from '../common/press';
import type { FormRefusal } from '../common/refusal';

interface AddStudentProps {
  firstName: string;
  onFirstName: (name: string) => void;
  refusal: FormRefusal | null;
  /** Where the child goes; there is one whenever nothing is refused. */
  place: { yearId: string; sectionId: string } | null | undefined;
  onAdded: () => Promise<unknown>;
}

export function AddStudent({ firstName, onFirstName, refusal, place, onAdded }: AddStudentProps) {
  const { press, answerFor, busy } = usePress<'add-student'>();
  const [lastName, setLastName] = useState('');
  const addStudentSubmit = () =>
    press('add-student', async () => {
      await invokeMain(IPC.studentCreate, {
        first_name: firstName.trim(),
        last_name: lastName.trim(),
        ...place,
        joinDate: todayIso(),
      });
      onFirstName('');
      setLastName('');
      // The next child is typed at once.
      document.getElementById(FIELD.studentFirstName)?.focus();
      await onAdded();
    });
  return (
    <EntryForm
      title="Add a student"
      refusal={refusal}
      waitsForPress={!place}
      confirm="Add student"
      busy={busy('add-student')}
      afterPress={answerFor('add-student')}
      onSubmit={addStudentSubmit}
    >
      <div className="beside">
        <TextField
          id={FIELD.studentFirstName}
          label="First name"
          {...limitsOf(IPC.studentCreate, 'first_name')}
          value={firstName}
          onChange={onFirstName}
        />
        <TextField
          id="add-last"
          label="Last name"
          {...limitsOf(IPC.studentCreate, 'last_name')}
          hint="Optional — a first name is enough to add someone."
          value={lastName}
          onChange={setLastName}
        />
      </div>
    </EntryForm>
  );
}
