import { useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { NoteKind, StudentNote } from '#shared/roster/replies';
import { invokeMain } from '../../common/client';
import { useDraft } from '../../common/draft';
import { EntryForm } from '../../common/entry-form';
import { LongTextField, PickOne } from '../../common/fields';
import { limitsOf } from '../../common/limits';
import { NoteDateHint, noteDate, notedOnIfEarlier } from '../../common/note-date';
import { useOpenRows } from '../../common/open-rows';
import { usePress } from '../../common/press';
import type { ProfileTabProps } from '../../common/profile-tab-props';
import { RecordRow } from '../../common/record-row';

export function Notes(open: ProfileTabProps) {
  const { notes } = open.profile;
  const editing = useOpenRows<StudentNote>();
  return (
    <section className="card">
      <h2>Notes</h2>
      <AddNote {...open} />
      {notes.length === 0 && <p className="after-form">No notes yet.</p>}
      <ul className="rows wordy after-form">
        {notes.map((note) => (
          <RecordRow
            key={note.id}
            about={
              <>
                {note.kind === 'private' && <span className="tag">private</span>}{' '}
                {note.has_unresolved_mention === 1 && (
                  <span className="tag warn">unresolved @mention — not printed</span>
                )}
                <p className="note-text">{note.body}</p>
              </>
            }
            instead={
              editing.has(note) && (
                <EditNote note={note} onClose={() => editing.close(note)} onChanged={open.onChanged} />
              )
            }
          >
            <span className="hint">{note.noted_on}</span>
            <button type="button" className="btn in-row" onClick={() => editing.open(note)}>
              Edit note…
            </button>
          </RecordRow>
        ))}
      </ul>
    </section>
  );
}

const KINDS: { value: NoteKind; label: string }[] = [
  { value: 'observation', label: 'Observation — part of the record, can appear in documents' },
  { value: 'private', label: 'Private — never printed, never exported' },
];

function AddNote({ profile, yearId, onChanged }: ProfileTabProps) {
  const { press, answerFor, busy } = usePress<'add'>();
  const { draft, field, change, emptied } = useDraft('new', {
    note: '',
    begunOn: '',
    kind: 'observation' as NoteKind,
  });
  const add = () => {
    if (!yearId) return;
    return press('add', async () => {
      const { note: body, kind, begunOn } = draft;
      const about = { studentId: profile.student.id, yearId };
      await invokeMain(IPC.noteAdd, { ...about, body, kind, ...notedOnIfEarlier(begunOn) });
      await onChanged();
    });
  };
  return (
    <EntryForm
      inCard
      refusal={
        yearId
          ? null
          : {
              sentence:
                'A note is filed against a school year, and there is not one yet. Add it on the Year & classes screen.',
            }
      }
      confirm="Add note"
      busy={busy()}
      afterPress={answerFor('add')}
      onSubmit={add}
      next={emptied()}
    >
      <div className="wide-text">
        <LongTextField
          label="New note"
          {...limitsOf(IPC.noteAdd, 'body')}
          {...field('note')}
          onChange={(note) => change((now) => ({ note, begunOn: noteDate(note, now.begunOn) }))}
        />
      </div>
      <NoteDateHint begunOn={draft.begunOn} />
      <PickOne label="Kind of note" unseen options={KINDS} {...field('kind')} />
    </EntryForm>
  );
}

interface EditNoteProps {
  note: StudentNote;
  onClose: () => void;
  onChanged: ProfileTabProps['onChanged'];
}

function EditNote({ note, onClose, onChanged }: EditNoteProps) {
  const { press, answerFor, busy } = usePress<'save'>();
  const [body, setBody] = useState(note.body);
  const id = `note-${note.id}`;
  const save = () =>
    press('save', async () => {
      await invokeMain(IPC.noteEdit, { noteId: note.id, body });
      await onChanged('Note updated. The previous version is kept.');
      // Closes the form after the reload: until then, “Edit note…” would open it again with the old text.
      onClose();
    });
  return (
    <EntryForm
      inCard
      refusal={body.trim() === '' ? { sentence: 'Write the note and this will save it.', focus: id } : null}
      confirm="Save note"
      busy={busy()}
      afterPress={answerFor('save')}
      onSubmit={save}
      opened={{ startAt: id, leave: 'Cancel', onLeave: onClose }}
    >
      <div className="wide-text">
        <LongTextField
          id={id}
          label={`Edit note from ${note.noted_on}`}
          {...limitsOf(IPC.noteEdit, 'body')}
          value={body}
          onChange={setBody}
        />
      </div>
    </EntryForm>
  );
}
