import type { ProjectorBridge } from '../shared/ipc/contract';
import { expose } from './expose';

/** The projector page receives frames. It has no way to call. */

const events = Object.freeze({ render: 'presentation:render' } as const);

const bridge: ProjectorBridge = {
  on(event, listener) {
    if (event !== events.render) throw new Error(`blocked presentation event: ${event}`);
    return wire.on(event, (frame) => listener(frame));
  },
  events,
};

expose('tarnletProjector', bridge);
