import type { Attachment, DestroyOutcome } from '#shared/files/replies';
import { IPC } from '#shared/ipc/channels';
import type { AskRequest } from '../common/ask-panel';
import { invokeMain } from '../common/client';
import { limitsOf } from '../common/limits';

/** The questions before a file is removed or destroyed, on a child's tab and on the Files screen. */

/** Shows the teacher a sentence about what was done. */
type Said = (sentence: string) => void;

const why = (verb: string) =>
  ({
    id: 'why',
    kind: 'long',
    label: `Why is this file ${verb}?`,
    missing: 'a reason',
    ...limitsOf(IPC.filesVoid, 'reason'),
  }) as const;

const named = (names: readonly string[]) => names.join(', ');

/** Removes a shared file from one of its children. Does not ask why, because no reason is stored. */
export const takeOffChild = (
  { id, name }: Attachment,
  studentId: string,
  others: readonly string[],
  say: Said,
): AskRequest<never> => ({
  aria: 'Removing a file from this child',
  title: `Remove “${name}”`,
  keeps: `This document is shared. It comes off this child only — ${named(others)} keep theirs, and the file itself stays where it is.`,
  fields: [],
  confirm: 'Take it off this child',
  run: async () => {
    await invokeMain(IPC.filesRemoveStudent, { attachmentId: id, studentId });
    say('Taken off this child. The file is still filed where else it was.');
  },
});

/** The words that differ between a child's tab and the Files screen. */
const PLACES = {
  child: {
    aria: 'Removing a file from this child',
    removedFiles: 'under Removed files on the Files screen',
    leaves: 'It stops appearing on this child.',
    others: 'Nothing else about this child changes.',
    removed:
      'Taken off the list. It stays in the record with your reason beside it, under Removed files on the Files screen.',
    recorded: 'under Removed files on the Files screen.',
  },
  screen: {
    aria: 'Removing a file from this year',
    removedFiles: 'under Removed files on this screen',
    leaves: 'It stops appearing in searches.',
    others: 'Nothing else in the record changes.',
    removed: 'Taken off the list. It is under Removed files, and the file itself is still on this computer.',
    recorded: 'under Removed files.',
  },
};

export const removeFile = (
  { id, name }: Attachment,
  place: keyof typeof PLACES,
  say: Said,
): AskRequest<'why'> => {
  const { aria, removedFiles, leaves, removed } = PLACES[place];
  return {
    aria,
    title: `Remove “${name}”`,
    keeps: `The file stays in the record with your reason beside it, ${removedFiles}, and the file itself stays on this computer until you destroy it. ${leaves}`,
    fields: [why('coming off')],
    confirm: 'Remove this file',
    run: async (given) => {
      await invokeMain(IPC.filesVoid, { attachmentId: id, reason: given.why.trim() });
      say(removed);
    },
  };
};

/** `elsewhere` is a sentence about the other lists from which the file disappears. */
export const destroyFile = (
  { id, name, bytesPresent }: Pick<Attachment, 'id' | 'name' | 'bytesPresent'>,
  place: keyof typeof PLACES,
  elsewhere: string | null,
  say: Said,
): AskRequest<'why'> => {
  const { removedFiles, others, recorded } = PLACES[place];
  return {
    aria: 'Destroying a file',
    title: `Destroy “${name}”`,
    keeps: `What stays: the filename, today’s date and your reason, ${removedFiles}. ${others}`,
    changes: [
      bytesPresent
        ? 'The file itself is deleted from this computer. Orvane cannot bring it back.'
        : 'The file itself is already not on this computer. This records that it is destroyed, with your reason.',
      'Backups already made may still hold a copy.',
      ...(elsewhere ? [elsewhere] : []),
    ],
    fields: [why('being destroyed')],
    confirm: 'Destroy this file',
    run: async (given) => {
      const outcome = await invokeMain(IPC.filesDestroy, { attachmentId: id, reason: given.why.trim() });
      say(
        `${outcome.name} is destroyed: the file is not on this computer any more. Its name, today’s date and your reason are ${recorded}${place === 'child' ? alsoOff(outcome) : ''}`,
      );
    },
  };
};

const alsoOff = ({ alsoRemovedFrom }: DestroyOutcome) =>
  alsoRemovedFrom.length > 0 ? ` It came off ${named(alsoRemovedFrom)} too.` : '';
