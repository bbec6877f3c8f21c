import type { Handlers } from '#shared/ipc/contract';
import type { SubfolderReplies } from '#shared/subfolder/replies';
import { choosePlaceToSave, documentFreshness, requirePrintEngine } from '../print';
import { requireDb, state } from '../state';
import { buildEmergencyKit } from './kit';
import { kitFreshnessFor } from './kit-prints';
import { buildPacket } from './packet';
import { PACKET_WATCH } from './packet-watch';
import { getPlan, savePlan } from './plans';
import { packetPreferences, setPacketPreference } from './preferences';
import { listProcedures, removeProcedure, saveProcedure } from './procedures';

export const subfolderChannels = {
  'sub:procedures': ({ sectionId }) => ({ procedures: listProcedures(requireDb(), sectionId) }),
  'sub:save-procedure': (procedure) => ({ procedure: saveProcedure(requireDb(), procedure) }),
  'sub:remove-procedure': ({ id }) => {
    removeProcedure(requireDb(), id);
    return { ok: true };
  },

  'sub:plan': ({ sectionId, targetDate }) => ({ plan: getPlan(requireDb(), sectionId, targetDate) }),
  'sub:save-plan': (plan) => ({ plan: savePlan(requireDb(), plan) }),

  'sub:packet-preferences': ({ sectionId }) => ({ preferences: packetPreferences(requireDb(), sectionId) }),
  'sub:set-packet-preference': ({ sectionId, page, included }) => {
    setPacketPreference(requireDb(), sectionId, page, included);
    return { ok: true };
  },

  'sub:build-packet': (request) => {
    const engine = requirePrintEngine();
    return buildPacket(requireDb(), state.blobs, engine, request);
  },
  'sub:packet-freshness': ({ sectionId, yearId, today }) => ({
    freshness: documentFreshness(
      requireDb(),
      PACKET_WATCH,
      { kind: 'section', id: sectionId, yearId },
      today,
    ),
  }),

  'sub:print-kit': (request) => {
    const engine = requirePrintEngine();
    const askWhereToSave = () => choosePlaceToSave('emergency-kit');
    return buildEmergencyKit(requireDb(), state.blobs, engine, { ...request, askWhereToSave });
  },
  'sub:kit-freshness': ({ sectionId, yearId, today }) => ({
    freshness: kitFreshnessFor(requireDb(), sectionId, yearId, today),
  }),
} satisfies Handlers<keyof SubfolderReplies>;
