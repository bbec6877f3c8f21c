import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useDraft } from '../common/draft';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { KeepUnsaved } from '../common/keep-unsaved';
import { usePress } from '../common/press';

/** The smallest profile: a choice of two children, and a form for a note. */
export function Notes() {
  const [child, choose] = useState('Ana');
  return (
    <>
      {['Ana', 'Benny'].map((name) => (
        <button type="button" key={name} onClick={() => choose(name)}>
          {name}
        </button>
      ))}
      <KeepUnsaved at={child}>
        <Note studentId={child} />
      </KeepUnsaved>
    </>
  );
}

function Note({ studentId }: { studentId: string }) {
  const { press, answerFor, busy } = usePress<'add' | 'pin'>();
  const { draft, field } = useDraft('note', { body: '', passphrase: '' });
  const add = () =>
    press('add', () =>
      invokeMain(IPC.noteAdd, { studentId, yearId: 'y', kind: 'private', body: draft.body }),
    );
  return (
    <>
      <EntryForm confirm="Add" busy={busy()} afterPress={answerFor('add')} onSubmit={add}>
        <TextField label="Note" {...field('body')} />
        {draft.body === 'secret' && <TextField label="Passphrase" type="password" {...field('passphrase')} />}
      </EntryForm>
      <button type="button" onClick={() => press('pin', async () => {})}>
        Pin
      </button>
    </>
  );
}
