import type { Handlers } from '#shared/ipc/contract';
import type { SupportReplies } from '#shared/support/replies';
import { requireDb } from '../state';
import {
  addAccommodation,
  effectiveFor,
  listAccommodations,
  seatingSuggestionsFor,
  updateAccommodation,
  voidAccommodation,
} from './accommodations';
import { caseload } from './caseload';
import {
  addDesignation,
  listDesignations,
  supportMarker,
  updateDesignation,
  voidDesignation,
} from './designations';
import { addIntervention, addProgressNote, decideIntervention, listInterventions } from './interventions';
import { listServiceMinutes, removeServiceMinutes, setServiceMinutes } from './service-minutes';

export const supportChannels = {
  'support:designations': ({ studentId }) => ({
    designations: listDesignations(requireDb(), studentId),
    marker: supportMarker(requireDb(), studentId),
  }),
  'support:add-designation': (input) => ({ designation: addDesignation(requireDb(), input) }),
  'support:update-designation': ({ designationId, ...changes }) => ({
    designation: updateDesignation(requireDb(), designationId, changes),
  }),
  'support:void-designation': ({ designationId, reason }) => {
    voidDesignation(requireDb(), designationId, reason);
    return { ok: true };
  },

  'support:accommodations': ({ studentId, date }) => ({
    accommodations: date
      ? effectiveFor(requireDb(), studentId, date)
      : listAccommodations(requireDb(), studentId),
  }),
  'support:add-accommodation': (input) => ({ accommodation: addAccommodation(requireDb(), input) }),
  'support:update-accommodation': ({ accommodationId, ...changes }) => ({
    accommodation: updateAccommodation(requireDb(), accommodationId, changes),
  }),
  'support:void-accommodation': ({ accommodationId, reason }) => {
    voidAccommodation(requireDb(), accommodationId, reason);
    return { ok: true };
  },

  'support:services': ({ studentId }) => ({ services: listServiceMinutes(requireDb(), studentId) }),
  'support:set-service': (input) => ({ service: setServiceMinutes(requireDb(), input) }),
  'support:remove-service': ({ id }) => {
    removeServiceMinutes(requireDb(), id);
    return { ok: true };
  },

  'support:interventions': ({ studentId }) => ({ interventions: listInterventions(requireDb(), studentId) }),
  'support:add-intervention': (input) => ({ intervention: addIntervention(requireDb(), input) }),
  'support:add-progress-note': (input) => ({ intervention: addProgressNote(requireDb(), input) }),
  'support:decide-intervention': (input) => ({ intervention: decideIntervention(requireDb(), input) }),

  'support:caseload': ({ yearId }) => ({ caseload: caseload(requireDb(), yearId) }),
  'support:seating-suggestions': ({ studentIds, date }) => ({
    suggestions: seatingSuggestionsFor(requireDb(), studentIds, date),
  }),
} satisfies Handlers<keyof SupportReplies>;
