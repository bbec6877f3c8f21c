/*
 * Connects the live and projector channels to the functions that do the work. The live handlers
 * fetch the database, pass on the request and wrap the result in a named reply field. The
 * projector handlers use the presentation controller instead and touch no database.
 */
import type { Handlers } from '#shared/ipc/contract';
import type { LiveReplies, ProjectorStatus } from '#shared/live/replies';
import { listInterruptionCategories, seedChipVocabulary } from '../losttime';
import { requireDb } from '../state';
import { boardFor, configureBoard, rotate } from './board';
import { endInterruption, openInterruption, startInterruption } from './interruptions';
import { listPresets, removePreset, savePreset } from './presets';
import { createStation, listStations, seedStations, updateStation } from './stations';
import { presentationController } from './wall';

/**
 * The database is fetched inside the handlers, at each request, so this module can be loaded
 * before a database is open.
 */
export const liveChannels = {
  'live:presets': ({ sectionId }) => ({ presets: listPresets(requireDb(), sectionId) }),
  'live:save-preset': (preset) => ({ preset: savePreset(requireDb(), preset) }),
  'live:remove-preset': ({ presetId }) => {
    removePreset(requireDb(), presetId);
    return { ok: true };
  },
  // A class that has never had a station gets the default ones.
  'live:stations': ({ sectionId, includeInactive }) => {
    const db = requireDb();
    // The `true` also counts stations that are switched off. Without it, a class that switched off
    // all its stations would get the defaults again.
    if (listStations(db, sectionId, true).length === 0) seedStations(db, sectionId);
    return { stations: listStations(db, sectionId, includeInactive) };
  },
  'live:create-station': ({ sectionId, name }) => ({ station: createStation(requireDb(), sectionId, name) }),
  'live:update-station': ({ stationId, ...changes }) => {
    // The id selects the station, and all other fields of the request are passed on as changes.
    updateStation(requireDb(), stationId, changes);
    return { ok: true };
  },
  'live:board': (place) => ({ board: boardFor(requireDb(), place) }),
  'live:configure-board': ({ boardId, ...changes }) => ({
    board: configureBoard(requireDb(), boardId, changes),
  }),
  'live:rotate': ({ boardId, by }) => ({ board: rotate(requireDb(), boardId, by) }),
  'live:interruption-categories': () => {
    const db = requireDb();
    // This runs at each request, before the list is read, so seeding must cope with categories
    // that already exist.
    seedChipVocabulary(db);
    return { categories: listInterruptionCategories(db) };
  },
  'live:start-interruption': (place) => ({ interruption: startInterruption(requireDb(), place) }),
  'live:end-interruption': (ending) => ({ interruption: endInterruption(requireDb(), ending) }),
  'live:open-interruption': ({ sectionId }) => ({
    interruption: openInterruption(requireDb(), sectionId) ?? null,
  }),
  'projector:open': async () => {
    // The status is read only after opening has finished. Without the wait, the reply could
    // describe the projector before it was open.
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
    // Read after sending, so the reply names the surface that the controller holds once it has the
    // frame.
    return { surface: presentationController().current().surface };
  },
} satisfies Handlers<keyof LiveReplies>;

/**
 * A function declaration is hoisted, so the table above can use it directly as a handler.
 */
function projectorStatus(): ProjectorStatus {
  const projector = presentationController();
  return { open: projector.isOpen(), surface: projector.current().surface };
}
