import type { ProjectorBridge } from '#shared/ipc/contract';
import { ALL_PRESENTATION_EVENTS, PRESENTATION_EVENTS } from '#shared/live/kinds';
import { expose } from './expose';

/** The bridge of the projector's page, which receives what it shows and cannot call the main process. */

const bridge: ProjectorBridge = {
  on(event, listener) {
    if (!ALL_PRESENTATION_EVENTS.includes(event)) throw new Error(`blocked presentation event: ${event}`);
    return wire.on(event, (frame) => listener(frame));
  },
  events: PRESENTATION_EVENTS,
};

expose('tarnletProjector', bridge);
