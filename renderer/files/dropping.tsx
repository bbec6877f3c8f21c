import { type DragEvent, type ReactNode, useState } from 'react';
import { sizeVerdict } from '#shared/files/active-content';
import { attached, notRead, stoppedAt } from '#shared/files/sentences';
import { IPC } from '#shared/ipc/channels';
import type { AttachScope } from '#shared/ipc/payloads/files';
import { invokeMain } from '../common/client';

const holdsFiles = (event: DragEvent) => event.dataTransfer.types.includes('Files');

export function DropTarget({ onDrop, children }: { onDrop: (files: File[]) => void; children: ReactNode }) {
  const [over, setOver] = useState(false);
  return (
    <section
      className={over ? 'stack drop-target over' : 'stack drop-target'}
      aria-label="Files of this child"
      onDragOver={(event) => {
        if (!holdsFiles(event)) return;
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        event.preventDefault();
        setOver(false);
        const files = [...event.dataTransfer.files];
        if (files.length > 0) onDrop(files);
      }}
    >
      {children}
    </section>
  );
}

/** Attaches the files one after another and stops at the first that is refused. Those before it stay attached. */
export async function fileDropped(files: readonly File[], scope: AttachScope): Promise<string> {
  for (const [index, file] of files.entries()) {
    try {
      // Checks the size before it reads the file: the page cannot hold a film of several gigabytes.
      const { allowed, message } = sizeVerdict(file.size);
      if (!allowed) throw new Error(message);
      const bytes = await file.arrayBuffer().catch(() => {
        throw new Error(notRead(file.name));
      });
      await invokeMain(IPC.filesAttach, {
        scope,
        name: file.name,
        mime: file.type,
        bytes: new Uint8Array(bytes),
      });
    } catch (refusal) {
      const names = files.map(({ name }) => name);
      throw new Error((refusal as Error).message + stoppedAt(names, index));
    }
  }
  return attached(files.length);
}
