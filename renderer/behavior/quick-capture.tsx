import { useLayoutEffect, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { NoteKind, Student } from '#shared/roster/replies';
import { invokeMain } from '../common/client';
import { DayBegun, dayBegun, notedWhenBegun } from '../common/day-begun';
import { LongTextField, PickOne } from '../common/fields';
import { beginIn } from '../common/focus';
import type { LoggerStart } from '../common/frame';
import { limitsOf } from '../common/limits';
import { Notice } from '../common/notice';
import { Panel } from '../common/panel';
import type { FormRefusal } from '../common/refusal';
import { StudentSearch } from '../common/student-search';
import './behavior.css';
import { Capture } from './capture';
import { useOnce } from './once';

interface QuickCaptureProps {
  yearId: string | null;
  onClose: () => void;
  onLogBehavior: (start: LoggerStart) => void;
}

const KINDS: { value: NoteKind; label: string }[] = [
  { value: 'observation', label: 'Observation' },
  { value: 'private', label: 'Private — never printed or exported' },
];

const SEARCH = 'quick-student';
const NOTE = 'quick-note';

/** A short note about a child, filed in the current year. */
export function QuickCapture({ yearId, onClose, onLogBehavior }: QuickCaptureProps) {
  const [search, setSearch] = useState('');
  const [picked, setPicked] = useState<{ student: Student; name: string } | null>(null);
  const student = picked?.student ?? null;
  const [{ body, begunOn }, setNote] = useState({ body: '', begunOn: '' });
  const [kind, setKind] = useState<NoteKind>('observation');
  const { once, running } = useOnce();

  const at = student ? NOTE : SEARCH;
  // In the same moment, since she may be typing on.
  useLayoutEffect(() => beginIn(document.getElementById(at)), [at]);
  const write = (text: string) => setNote((now) => ({ body: text, begunOn: dayBegun(text, now.begunOn) }));

  const save = () =>
    once(async () => {
      const about = { studentId: student?.id ?? '', yearId: yearId ?? '' };
      await invokeMain(IPC.noteAdd, { ...about, body, kind, ...notedWhenBegun(begunOn) });
      onClose();
      return true;
    });
  // What was written so far goes along: it is about the same thing.
  const logInstead = () =>
    onLogBehavior({ ...(student && { student }), ...(body.trim() && { narrative: body }) });

  return (
    // What is being saved is a note by now, and would be written down twice.
    <Capture onLogBehavior={running ? undefined : logInstead}>
      <Panel
        label="Quick note"
        heading="Quick note"
        startAt={at}
        refusal={refusalOf(yearId, student, body)}
        confirm={running ? 'Saving…' : 'Save note'}
        onConfirm={save}
        cancel="Cancel (Esc)"
        onCancel={onClose}
        changed={body.trim() !== ''}
      >
        {!yearId && <Notice kind="warn">Add a school year before writing notes.</Notice>}
        {picked ? (
          <>
            <p className="hint">
              Note for <b>{picked.name}</b>{' '}
              <button type="button" className="link" onClick={() => setPicked(null)}>
                change
              </button>
            </p>
            <div className="wide-text">
              <LongTextField
                id={NOTE}
                label="Note"
                hint="Ctrl+Enter saves."
                rows={4}
                {...limitsOf(IPC.noteAdd, 'body')}
                value={body}
                onChange={write}
              />
            </div>
            <DayBegun begunOn={begunOn} />
            <PickOne label="Kind of note" unseen options={KINDS} value={kind} onChange={setKind} />
          </>
        ) : (
          <StudentSearch
            id={SEARCH}
            text={search}
            onType={setSearch}
            onPick={(found, name, typedOn) => {
              setPicked({ student: found, name });
              write(body + typedOn);
            }}
            nobody="No student matches that."
          />
        )}
        <button type="button" className="link" onClick={logInstead}>
          Log behavior instead… (Ctrl+B)
        </button>
      </Panel>
    </Capture>
  );
}

function refusalOf(yearId: string | null, student: Student | null, body: string): FormRefusal | null {
  if (!yearId)
    return {
      sentence:
        'A note is filed against a school year, and there is not one yet. Add it on the Year & classes screen.',
    };
  if (!student) return { sentence: 'Choose who the note is about first.', focus: SEARCH };
  if (!body.trim()) return { sentence: 'Write the note and this will file it.', focus: NOTE };
  return null;
}
