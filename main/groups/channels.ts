/*
 * Connects the requests for groups, the picker, cold-call windows and class jobs to the functions
 * that answer them. Each handler calls `requireDb()` at the moment of the request, so the map
 * itself keeps no database. It unpacks the payload, calls the function and puts the result under
 * the key that the reply needs. Rules such as name checks or an open school year are left to the
 * called functions, whose errors pass through unchanged.
 */
import type { GroupsReplies } from '#shared/groups/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { addColdCallFree, listColdCallFree, removeColdCallFree, updateColdCallFree } from './cold-call';
import { addConstraint, listConstraints, removeConstraint } from './constraints';
import {
  assignWeek,
  createJob,
  currentWeek,
  jobHistory,
  listJobs,
  seedDefaultJobs,
  setJobAssignment,
  updateJob,
  weekAssignments,
} from './jobs';
import { listLevelTags, setLevelTag, subjectsWithLevelTags } from './levels';
import { drawNext, listPickerSessions, readPickerSession, recordPick, startPickerSession } from './picker';
import { groupsRoster } from './roster';
import { generateGroups, listGroupSets, nameGroupSet, readGroupSet, replaceGroupMembers } from './sets';

/**
 * `satisfies` checks the map against the handler type but keeps its own, more exact type. Where a
 * payload is split with a rest pattern, all fields other than the named ones go on as options or
 * changes. In `jobs:assign-week`, an omitted `week` is worked out from `date` before the handler
 * body runs, and the reply returns it so that the caller knows which week was filled.
 * `jobs:history` passes a range only when both ends are given; with one end alone it returns the
 * whole history.
 */
export const groupsChannels = {
  'groups:roster': ({ sectionId, date }) => ({ students: groupsRoster(requireDb(), sectionId, date) }),

  'groups:constraints': ({ sectionId }) => ({ constraints: listConstraints(requireDb(), sectionId) }),
  'groups:add-constraint': (rule) => ({ constraint: addConstraint(requireDb(), rule) }),
  'groups:remove-constraint': ({ constraintId }) => {
    // An id that matches no rule deletes nothing and still gets the same reply.
    removeConstraint(requireDb(), constraintId);
    return { ok: true };
  },

  'groups:level-tags': ({ sectionId, subjectId }) => ({
    tags: listLevelTags(requireDb(), sectionId, subjectId),
  }),
  'groups:set-level-tag': (tag) => {
    setLevelTag(requireDb(), tag);
    return { ok: true };
  },
  'groups:tagged-subjects': ({ sectionId }) => ({ subjects: subjectsWithLevelTags(requireDb(), sectionId) }),

  'groups:generate': (wanted) => generateGroups(requireDb(), wanted),
  'groups:sets': ({ sectionId, ...options }) => ({ sets: listGroupSets(requireDb(), sectionId, options) }),
  'groups:set': ({ groupSetId }) => ({ set: readGroupSet(requireDb(), groupSetId) }),
  'groups:adjust': ({ groupSetId, groups }) => ({
    set: replaceGroupMembers(requireDb(), groupSetId, groups),
  }),
  'groups:name': ({ groupSetId, name }) => {
    nameGroupSet(requireDb(), groupSetId, name);
    return { ok: true };
  },

  'picker:start': (opening) => ({ session: startPickerSession(requireDb(), opening) }),
  'picker:draw': ({ sessionId }) => ({ draw: drawNext(requireDb(), sessionId) }),
  'picker:record': (outcome) => ({ pick: recordPick(requireDb(), outcome) }),
  'picker:session': ({ sessionId }) => ({ session: readPickerSession(requireDb(), sessionId) }),
  'picker:sessions': ({ sectionId, ...options }) => ({
    sessions: listPickerSessions(requireDb(), sectionId, options),
  }),

  'cold-call:list': (filter) => ({ windows: listColdCallFree(requireDb(), filter) }),
  'cold-call:add': (window) => ({ window: addColdCallFree(requireDb(), window) }),
  'cold-call:update': ({ id, ...changes }) => ({ window: updateColdCallFree(requireDb(), id, changes) }),
  'cold-call:remove': ({ id }) => {
    removeColdCallFree(requireDb(), id);
    return { ok: true };
  },

  'jobs:list': ({ sectionId, includeInactive }) => ({
    jobs: listJobs(requireDb(), sectionId, includeInactive),
  }),
  'jobs:seed': ({ sectionId }) => ({ added: seedDefaultJobs(requireDb(), sectionId) }),
  'jobs:create': ({ sectionId, name }) => ({ job: createJob(requireDb(), sectionId, name) }),
  'jobs:update': ({ jobId, ...changes }) => {
    // `changes` is the payload without `jobId`, and a field left out of it keeps its stored value.
    updateJob(requireDb(), jobId, changes);
    return { ok: true };
  },
  'jobs:assign-week': ({ yearId, sectionId, date, week = currentWeek(requireDb(), yearId, date) }) => ({
    week,
    assignments: assignWeek(requireDb(), { yearId, sectionId, date, week }),
  }),
  'jobs:set-assignment': (chosen) => {
    setJobAssignment(requireDb(), chosen);
    // Read after the write, so the reply shows the whole week with the new holder in place.
    return { assignments: weekAssignments(requireDb(), chosen.sectionId, chosen.week) };
  },
  'jobs:week': ({ sectionId, week }) => ({ assignments: weekAssignments(requireDb(), sectionId, week) }),
  'jobs:history': ({ sectionId, studentId, fromWeek, toWeek }) => ({
    history: jobHistory(
      requireDb(),
      sectionId,
      studentId,
      fromWeek === undefined || toWeek === undefined ? undefined : { fromWeek, toWeek },
    ),
  }),
} satisfies Handlers<keyof GroupsReplies>;
