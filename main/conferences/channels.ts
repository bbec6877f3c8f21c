/*
 * Connects each conference channel to the function of this folder that answers it, and holds no
 * conference rules itself. A handler takes its payload apart, gets the database from requireDb()
 * when the call arrives, and puts the result under the field name the reply expects. The batch
 * prep handler is passed on as it is, because it gets the database itself. Refusals are not caught
 * here, so they go on to whoever called the handler.
 */
import type { ConferencesReplies } from '#shared/conferences/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import {
  createAppointment,
  interpreterSuggestion,
  listAppointments,
  scheduleAppointment,
  setRecipients,
  updateAppointment,
} from './appointments';
import { batchPrep } from './batch-prep';
import { closeAppointment, voidAppointment } from './closing';
import { getPrep, savePrep } from './prep';
import { addBreak, addWindow, createRound, listRounds, removeBreak, removeWindow } from './rounds';
import { roundGrid, unscheduledStudents } from './schedule';

/**
 * `satisfies` checks the map against the contract and still leaves each handler its own inferred
 * type.
 */
export const conferencesChannels = {
  'conference:rounds': ({ yearId }) => ({ rounds: listRounds(requireDb(), yearId) }),
  'conference:create-round': (round) => ({ round: createRound(requireDb(), round) }),
  'conference:add-window': (window) => ({ round: addWindow(requireDb(), window) }),
  'conference:remove-window': ({ windowId }) => {
    // The reply carries no round, unlike the one for adding a window, so a caller that shows the
    // windows has to ask for the rounds again.
    removeWindow(requireDb(), windowId);
    return { ok: true };
  },
  'conference:add-break': (pause) => ({ round: addBreak(requireDb(), pause) }),
  'conference:remove-break': ({ breakId }) => {
    removeBreak(requireDb(), breakId);
    return { ok: true };
  },

  'conference:grid': ({ roundId }) => roundGrid(requireDb(), roundId),
  'conference:appointments': ({ roundId, date }) => ({
    appointments: listAppointments(requireDb(), roundId, date),
  }),
  'conference:unscheduled': ({ roundId, sectionId, asOf }) => ({
    students: unscheduledStudents(requireDb(), roundId, sectionId, asOf),
  }),

  'conference:create-appointment': (appointment) => ({
    appointment: createAppointment(requireDb(), appointment),
  }),
  'conference:schedule': (move) => ({ appointment: scheduleAppointment(requireDb(), move) }),
  'conference:update-appointment': ({ appointmentId, ...changes }) => ({
    appointment: updateAppointment(requireDb(), appointmentId, changes),
  }),
  'conference:set-recipients': ({ appointmentId, adultIds, confirmed }) => ({
    appointment: setRecipients(requireDb(), appointmentId, adultIds, { confirmed }),
  }),
  'conference:interpreter-suggestion': ({ appointmentId }) => ({
    language: interpreterSuggestion(requireDb(), appointmentId),
  }),
  'conference:close': (closing) => closeAppointment(requireDb(), closing),
  'conference:void-appointment': ({ appointmentId, reason }) => {
    // Throws for a blank reason, so `ok` is sent only after the row was updated.
    voidAppointment(requireDb(), appointmentId, reason);
    return { ok: true };
  },

  'conference:prep': ({ roundId, studentId }) => ({ prep: getPrep(requireDb(), roundId, studentId) }),
  'conference:save-prep': (prep) => ({ prep: savePrep(requireDb(), prep) }),
  'conference:batch-prep': batchPrep,
} satisfies Handlers<keyof ConferencesReplies>;
