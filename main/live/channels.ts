import type { Handlers } from '#shared/ipc/contract';
import type { LiveReplies, ProjectorStatus } from '#shared/live/replies';
import { listInterruptionCategories, seedChipVocabulary } from '../losttime/categories';
import { requireDb } from '../state';
import { presentationController } from '../windows';
import { endInterruption, openInterruption, startInterruption } from './interruptions';

export const liveChannels = {
  'live:interruption-categories': () => {
    const db = requireDb();
    seedChipVocabulary(db);
    return { categories: listInterruptionCategories(db) };
  },
  'live:start-interruption': (place) => ({ interruption: startInterruption(requireDb(), place) }),
  'live:end-interruption': (ending) => ({ interruption: endInterruption(requireDb(), ending) }),
  'live:open-interruption': ({ sectionId }) => ({
    interruption: openInterruption(requireDb(), sectionId) ?? null,
  }),
  'projector:open': async () => {
    await presentationController().open();
    return projectorStatus();
  },
  'projector:close': () => {
    presentationController().close();
    return { open: false };
  },
  'projector:status': projectorStatus,
  'projector:send': (frame) => {
    presentationController().send(frame);
    return { surface: presentationController().current().surface };
  },
} satisfies Handlers<keyof LiveReplies>;

function projectorStatus(): ProjectorStatus {
  const projector = presentationController();
  return { open: projector.isOpen(), surface: projector.current().surface };
}
