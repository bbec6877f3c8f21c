import type { ReactNode } from 'react';
import type { Attachment } from '#shared/files/replies';
import { IPC } from '#shared/ipc/channels';
import type { Payload } from '#shared/ipc/contract';
import { ReasonedButton } from './buttons';
import { invokeMain } from './client';
import type { Press } from './press';

export interface Attaching extends Payload<'files:choose'> {
  /** The screen's own, keyed "attach". */
  from: Pick<Press<'attach'>, 'press' | 'busy' | 'answerFor'>;
  /** Gets what was filed, in the order chosen; nothing when the dialog was closed. The text it gives is the outcome. */
  onChosen: (files: Attachment[]) => unknown;
  /** Reads the list again when a file was refused: those chosen before it are filed. */
  reload: () => Promise<unknown>;
}

/** Lets the teacher choose files and files them. Their bytes never pass through the page. */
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
  /** In place of opening the dialog at once, for a question that comes first. It goes on with `chooseFiles`. */
  onClick?: () => void;
  children: ReactNode;
}

/** The button for it. */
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
