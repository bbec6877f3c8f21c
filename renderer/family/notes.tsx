import type { FamilyNote } from '#shared/family/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';
import { RecordRow } from '../common/record-row';
import { type FamilyCard, firstWords } from './card';
import { type Removal, RemoveButton } from './removals';

export function FamilyNotes({
  studentId,
  notes,
  ask,
  removals,
}: Omit<FamilyCard, 'actions'> & { notes: FamilyNote[] }) {
  const add = () =>
    ask({
      aria: 'Adding a custody note',
      title: 'Add a custody note',
      keeps:
        'What you write stays in this app and is never printed. What leaves is the flag: this child’s emergency sheet and the substitute’s safety page will say a custody note is on file and to see the office.',
      fields: [
        {
          id: 'custody-note',
          kind: 'long',
          label: 'What should you remember about this arrangement?',
          missing: 'the note itself',
          ...limitsOf(IPC.familyAddNote, 'body'),
        },
      ],
      confirm: 'File this note',
      run: ({ 'custody-note': body }) =>
        invokeMain(IPC.familyAddNote, {
          studentId,
          body: body.trim(),
          severity: 'critical',
          isCustody: true,
        }),
    });
  return (
    <section className="card">
      <h2>Custody &amp; family notes</h2>
      {notes.length === 0 && <p>No notes.</p>}
      <ul className="rows wordy">
        {notes.map((note) => (
          <RecordRow
            key={note.id}
            about={
              <>
                {note.isCustody && <span className="tag danger">custody</span>}{' '}
                <span className="private-note">{note.body}</span>
              </>
            }
          >
            <RemoveButton
              {...removals}
              removal={removalOf(note)}
              spoken={`Remove note: ${firstWords(note.body)}…`}
            />
          </RecordRow>
        ))}
      </ul>
      <button type="button" className="btn after-rows" onClick={add}>
        Add a custody note…
      </button>
    </section>
  );
}

const removalOf = ({ id: noteId, isCustody }: FamilyNote): Removal => ({
  title: 'Remove this note',
  consequence: () => ({
    keeps: 'The note stays on the record, marked removed, with the reason you give.',
    changes: [
      isCustody
        ? 'It is a custody note, so the custody FLAG comes off this child on every screen and printed sheet that carries it. The office file it points at is not affected.'
        : 'It stops appearing on this tab.',
    ],
  }),
  reason: limitsOf(IPC.familyVoidNote, 'reason'),
  run: (reason) => invokeMain(IPC.familyVoidNote, { noteId, reason }),
});
