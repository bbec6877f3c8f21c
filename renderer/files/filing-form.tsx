import { useState } from 'react';
import type { Attachment } from '#shared/files/replies';
import { IPC } from '#shared/ipc/channels';
import { Chips } from '../common/chips';
import { invokeMain } from '../common/client';
import { EntryForm } from '../common/entry-form';
import { TextField } from '../common/fields';
import { usePress } from '../common/press';
import { StudentSearch } from '../common/student-search';

interface FilingFormProps {
  file: Attachment;
  studentId: string;
  /** All tags of the child's files. */
  tagsInUse: readonly string[];
  onClose: () => void;
  onDone: (sentence: string) => Promise<unknown>;
}

/** Corrects the tags of a file, or files it under one more child. */
export function FilingForm({ file, studentId, tagsInUse, onClose, onDone }: FilingFormProps) {
  const { press, busy, answerFor } = usePress<'tags' | 'child'>();
  const stored = file.tags.join(', ');
  // Shows the stored tags until the teacher types. If the form is opened again before the list has reloaded, it would
  // otherwise keep the old tags.
  const [typed = stored, setTyped] = useState<string>();
  const [child, setChild] = useState('');
  const tags = tagsIn(typed);
  const id = `filing-${file.id}`;
  return (
    <EntryForm
      inCard
      title={file.name}
      refusal={
        child.trim()
          ? {
              sentence: `“${child.trim()}” is not added yet. Choose the child from the list, or empty the field.`,
              focus: `${id}-child`,
            }
          : null
      }
      waitsForPress
      confirm="Save these tags"
      busy={busy()}
      afterPress={answerFor('tags') ?? answerFor('child')}
      onSubmit={() =>
        void press('tags', async () => {
          await invokeMain(IPC.filesSetTags, { attachmentId: file.id, tags });
          await onDone('Tags corrected.');
          onClose();
        })
      }
      opened={{ startAt: `${id}-tags`, leave: 'Close', onLeave: onClose, label: `Filing for ${file.name}` }}
    >
      <TextField
        id={`${id}-tags`}
        label="Tags"
        hint="Separated by commas. Clearing the box removes them all."
        fault={faultOf(tags)}
        value={typed}
        onChange={setTyped}
      />
      <Chips
        label="Tags in use"
        chips={tagsInUse.filter((tag) => !tags.includes(tag)).map((tag) => ({ value: tag, label: tag }))}
        onPress={(tag) => setTyped([...tags, tag].join(', '))}
      />
      <StudentSearch
        id={`${id}-child`}
        label="Also file it under"
        placeholder="Start typing a name"
        hint="This adds a child; it does not move the file. If it was filed here by mistake, add the right child and then remove it from this one — two deliberate steps, because a file can belong to two children."
        letters={2}
        without={studentId}
        text={child}
        onType={setChild}
        does={{ words: 'file it here', spoken: (name) => `File ${file.name} under ${name}` }}
        onPick={(student) =>
          void press('child', async () => {
            await invokeMain(IPC.filesAddStudent, { attachmentId: file.id, studentId: student.id });
            setChild('');
            await onDone('Filed for that child too. Remove it from here if it was filed wrongly.');
            // Keeps the form open if it has tags that are not saved yet.
            if (typed === stored) onClose();
          })
        }
      />
    </EntryForm>
  );
}

/** Returns two tags for "Report, report, , order". */
function tagsIn(typed: string): string[] {
  const tags = typed.split(',').map((tag) => tag.trim().toLowerCase());
  return [...new Set(tags)].filter((tag) => tag !== '');
}

const LONGEST_TAG = 60;
const MOST_TAGS = 30;

function faultOf(tags: readonly string[]): string | null {
  const long = tags.find((tag) => tag.length > LONGEST_TAG);
  if (long)
    return `“${long.slice(0, 20)}…” is too long for a tag. There is room for ${LONGEST_TAG} characters.`;
  return tags.length > MOST_TAGS
    ? `There is room for ${MOST_TAGS} tags, and these are ${tags.length}.`
    : null;
}
