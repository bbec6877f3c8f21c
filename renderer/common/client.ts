import type { RendererChannel } from '#shared/ipc/allowlist';
import type { IpcEvent } from '#shared/ipc/channels';
import type { EventPayloads, PageBridge, Payload, Reply } from '#shared/ipc/contract';

declare global {
  interface Window {
    readonly pellwick: PageBridge;
  }
}

/** What a call takes after the channel: the payload, or nothing for a channel that takes none. */
type PayloadOf<C extends RendererChannel> = [Payload<C>] extends [undefined] ? [] : [payload: Payload<C>];

/** Asks the main process. A refusal arrives as an error whose message is the sentence to show. */
export async function invokeMain<C extends RendererChannel>(
  channel: C,
  ...[payload]: PayloadOf<C>
): Promise<Reply<C>> {
  const reply = await window.pellwick.invoke(channel, payload);
  if (!reply.ok) throw new Error(reply.error);
  return reply.data as Reply<C>;
}

/** Listens to what the main process pushes, and answers the way to stop. */
export function onMainEvent<E extends IpcEvent>(
  event: E,
  listener: (payload: EventPayloads[E]) => void,
): () => void {
  return window.pellwick.on(event, (payload) => listener(payload as EventPayloads[E]));
}

export const mainEvents = () => window.pellwick.events;
