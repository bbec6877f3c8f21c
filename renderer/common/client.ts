import type { RendererChannel } from '#shared/ipc/allowlist';
import type { IpcEvent } from '#shared/ipc/channels';
import type { EventPayloads, PageBridge, Payload, Reply } from '#shared/ipc/contract';

declare global {
  interface Window {
    readonly pellwick: PageBridge;
  }
}

/** The arguments of `invokeMain` after the channel: none if the channel takes no payload. */
type PayloadOf<C extends RendererChannel> = [Payload<C>] extends [undefined] ? [] : [payload: Payload<C>];

/** Calls the main process. If it refuses, throws an error with a message for the teacher. */
export async function invokeMain<C extends RendererChannel>(
  channel: C,
  ...[payload]: PayloadOf<C>
): Promise<Reply<C>> {
  const reply = await window.pellwick.invoke(channel, payload);
  if (!reply.ok) throw new Error(reply.error);
  return reply.data as Reply<C>;
}

/** Listens to an event of the main process. Returns a function that stops listening. */
export function onMainEvent<E extends IpcEvent>(
  event: E,
  listener: (payload: EventPayloads[E]) => void,
): () => void {
  return window.pellwick.on(event, (payload) => listener(payload as EventPayloads[E]));
}

export const mainEvents = () => window.pellwick.events;
