import { PRESENTATION_SURFACE_IDS } from '../../live/kinds';
import type { PresentationFrame } from '../../live/surfaces';
import {
  date,
  filledText,
  flag,
  id,
  isObject,
  json,
  noPayload,
  nullable,
  oneOf,
  optional,
  payload,
  type Rule,
  text,
  whole,
} from '../rules';

const stationName = filledText(120, 'a station needs a name');
const surface = oneOf(PRESENTATION_SURFACE_IDS);
const frameSize = json(256_000, 'frame is not serializable', 'frame is too large');

/**
 * Checks only the size and the surface, which is the kind of picture. The other fields are checked by the filter through
 * which every frame goes to the projector.
 */
const frame: Rule<PresentationFrame> = (value, field, siblings) =>
  isObject(value)
    ? surface(value.surface, 'surface', value) || frameSize(value, field, siblings)
    : 'payload must be an object';

export const livePayloads = {
  'live:presets': payload({ sectionId: nullable(id) }),
  'live:save-preset': payload({
    name: filledText(60, 'a preset needs a name'),
    seconds: whole(1, 36_000, '$ must be between 1 and 36000'),
    sectionId: nullable(id),
  }),
  'live:remove-preset': payload({ presetId: id }),
  'live:stations': payload({ sectionId: id, includeInactive: optional(flag) }),
  'live:create-station': payload({ sectionId: id, name: stationName }),
  'live:update-station': payload({ stationId: id, name: optional(stationName), active: optional(flag) }),
  'live:board': payload({ yearId: id, sectionId: id, date }),
  'live:configure-board': payload({
    boardId: id,
    groupSetId: nullable(id),
    minutes: optional(whole(1, 180, '$ must be between 1 and 180')),
    position: optional(whole(0, 10_000, '$ must be a whole number of rotations')),
  }),
  'live:rotate': payload({
    boardId: id,
    by: optional(whole(-10, 10, '$ must be a small whole number of stations')),
  }),
  'live:interruption-categories': noPayload,
  'live:start-interruption': payload({ yearId: id, sectionId: nullable(id) }),
  'live:end-interruption': payload({ interruptionId: id, categoryId: id, note: nullable(text(500)) }),
  'live:open-interruption': payload({ sectionId: nullable(id) }),
  'projector:open': noPayload,
  'projector:close': noPayload,
  'projector:send': frame,
  'projector:status': noPayload,
};
