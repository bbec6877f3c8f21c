import { RENDERER_CHANNELS } from '#shared/ipc/allowlist';
import { ALL_EVENTS, IPC_EVENTS } from '#shared/ipc/channels';
import type { IpcReply, PageBridge } from '#shared/ipc/contract';
import { expose } from './expose';

/** The bridge of the main window and the print window: all that these pages can ask of the main process. */

const channels: ReadonlySet<string> = new Set(RENDERER_CHANNELS);
const events: ReadonlySet<string> = new Set(ALL_EVENTS);

const bridge: PageBridge = {
  async invoke(channel, payload) {
    if (!channels.has(channel)) throw new Error(`blocked IPC channel: ${channel}`);
    return (await wire.call(channel, payload)) as IpcReply;
  },
  on(event, listener) {
    if (!events.has(event)) throw new Error(`blocked IPC event: ${event}`);
    return wire.on(event, (payload) => listener(payload));
  },
  events: Object.freeze({ ...IPC_EVENTS }),
};

expose('pellwick', bridge);
