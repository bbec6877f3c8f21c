import type { Handlers } from '#shared/ipc/contract';
import type { PulloutReplies } from '#shared/pullout/replies';
import { requireDb } from '../state';
import { eventConflicts, missedFor, outNowFor, weekOverlay } from './conflicts';
import { deleteCycleDay, previewRemoveCycleDay } from './cycle-days';
import { addException, removeException } from './exceptions';
import { addMember, endMembership, removeMembership } from './members';
import { schedulesFor, schedulesForStudent } from './schedules';
import {
  addGroup,
  addService,
  endService,
  updateGroup,
  updateService,
  voidGroup,
  voidService,
} from './services';

export const pulloutChannels = {
  'pullout:schedules': ({ yearId, studentId }) => ({
    schedules: studentId
      ? schedulesForStudent(requireDb(), yearId, studentId)
      : schedulesFor(requireDb(), yearId),
  }),

  'pullout:add-service': (service) => ({ serviceId: addService(requireDb(), service) }),
  'pullout:update-service': ({ serviceId, ...changes }) => {
    updateService(requireDb(), serviceId, changes);
    return { ok: true };
  },
  'pullout:end-service': ({ serviceId, lastDay }) => {
    endService(requireDb(), serviceId, lastDay);
    return { ok: true };
  },
  'pullout:void-service': ({ serviceId, reason }) => {
    voidService(requireDb(), serviceId, reason);
    return { ok: true };
  },

  'pullout:add-group': (group) => ({ groupId: addGroup(requireDb(), group) }),
  'pullout:update-group': ({ groupId, ...changes }) => {
    updateGroup(requireDb(), groupId, changes);
    return { ok: true };
  },
  'pullout:void-group': ({ groupId, reason }) => {
    voidGroup(requireDb(), groupId, reason);
    return { ok: true };
  },
  'pullout:add-member': (place) => ({ memberId: addMember(requireDb(), place) }),
  'pullout:end-membership': ({ memberId, lastDay }) => {
    endMembership(requireDb(), memberId, lastDay);
    return { ok: true };
  },
  'pullout:remove-membership': ({ memberId, confirmed }) => {
    removeMembership(requireDb(), memberId, { confirmed });
    return { ok: true };
  },

  'pullout:add-exception': ({ yearId, ...exception }) => ({
    exceptionId: addException(requireDb(), yearId, exception),
  }),
  'pullout:remove-exception': ({ exceptionId }) => {
    removeException(requireDb(), exceptionId);
    return { ok: true };
  },

  'pullout:week': ({ yearId, from, to, sectionId }) => weekOverlay(requireDb(), yearId, from, to, sectionId),
  'pullout:missed': ({ yearId, studentId, from, to, sectionId }) => ({
    missed: missedFor(requireDb(), yearId, studentId, from, to, sectionId),
  }),
  'pullout:out-now': ({ yearId, date, time }) => ({ out: outNowFor(requireDb(), yearId, date, time) }),
  'pullout:event-conflicts': ({ yearId, ...proposal }) => eventConflicts(requireDb(), yearId, proposal),

  // These two channels are here, and not with the schedule, because only the pull-outs know which children would lose a
  // session.
  'schedule:preview-remove-cycle-day': ({ cycleDayId, asOf }) => ({
    consequence: previewRemoveCycleDay(requireDb(), cycleDayId, asOf),
  }),
  'schedule:remove-cycle-day': ({ cycleDayId, ...plan }) => {
    deleteCycleDay(requireDb(), cycleDayId, plan);
    return { ok: true };
  },
} satisfies Handlers<keyof PulloutReplies>;
