import type { ReactNode } from 'react';
import type { Attachment } from '#shared/files/replies';
import { IPC } from '#shared/ipc/channels';
import type { Payload } from '#shared/ipc/contract';
import { ReasonedButton } from './buttons';
import { invokeMain } from './client';
import type { Press } from './press';

export interface Attaching extends Payload<'files:choose'> {
  /** The `usePress` of the screen, with "attach" as the key of this action. */
  from: Pick<Press<'attach'>, 'press' | 'busy' | 'answerFor'>;
  /**
   * Called with the saved files, in the order in which they were chosen. The list is empty if the teacher closed the dialog.
   * If this returns a text, that becomes the `outcome` of `usePress`.
   */
  onChosen: (files: Attachment[]) => unknown;
  /** Loads the list again after a file was refused, because the files chosen before that one are saved. */
  reload: () => Promise<unknown>;
}

/** Lets the teacher choose files, which main then saves. Their content never passes through the page. */
export function chooseFiles({ from, onChosen, reload, ...filing }: Attaching): Promise<boolean> {
  return from.press('attach', async () => {
    try {
      return await onChosen((await invokeMain(IPC.filesChoose, filing)).attachments);
    } catch (refusal) {
      await reload();
      throw refusal;
    }
  });
}

interface AttachFileProps extends Attaching {
  className?: string;
  /** Runs instead of `chooseFiles`, for a question that comes first. It has to call `chooseFiles` itself afterwards. */
  onClick?: () => void;
  children: ReactNode;
}

/** The button that calls `chooseFiles`. */
export function AttachFile({ className, onClick, children, ...attaching }: AttachFileProps) {
  const { busy, answerFor } = attaching.from;
  return (
    <ReasonedButton
      className={className}
      reason={null}
      busy={busy('attach')}
      afterPress={answerFor('attach')}
      onClick={onClick ?? (() => void chooseFiles(attaching))}
    >
      {children}
    </ReasonedButton>
  );
}
