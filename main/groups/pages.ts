/*
 * Collects the data for three printed pages: the job board of one week, the job rotation over
 * several weeks, and a saved grouping. Each result has a payload under `ID-GN` and params with the
 * class name, today's date and a label. Both job pages get their rows from `jobHoldersIn`, which
 * joins the assignments with names and list numbers. Weeks count from 0 in the data and from 1 in
 * the labels.
 */
import type { JobHolder } from '#shared/groups/print';
import type { DocumentData } from '#shared/print/templates';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { goesByNames, listNumbersOn } from '../roster';
import { GroupsError } from './error';
import { weekAssignments } from './jobs';
import { readGroupSet } from './sets';

const ofClass = (db: Db, sectionId: string) => ({
  sectionName: sectionName(db, sectionId),
  generatedOn: todayIso(),
});

/**
 * Returns who holds each job in a week, in the order of the jobs. As in `weekAssignments`, a child who has left by `day`
 * holds none, unless the week is over.
 */
export function jobHoldersIn(
  db: Db,
  sectionId: string,
  week: number,
  day = todayIso(),
  numberOf = listNumbersOn(db, sectionId, day),
): JobHolder[] {
  const assignments = weekAssignments(db, sectionId, week, day);
  const nameOf = goesByNames(
    db,
    assignments.map(({ studentId }) => studentId),
  );
  return assignments.map(({ jobName, studentId }) => ({
    job: jobName,
    goesBy: nameOf(studentId),
    listNumber: numberOf(studentId),
  }));
}

export function jobBoardData(db: Db, sectionId: string, week: number): DocumentData<'job-board'> {
  return {
    payload: { 'ID-GN': { week, jobs: jobHoldersIn(db, sectionId, week) } },
    params: { ...ofClass(db, sectionId), weekLabel: `Week ${week + 1}` },
  };
}

export function rotationPrintData(
  db: Db,
  sectionId: string,
  fromWeek: number,
  toWeek: number,
): DocumentData<'rotation-print'> {
  const today = todayIso();
  // Looked up once and passed on for every week. Otherwise the default of `jobHoldersIn` would
  // query the list numbers again for each week.
  const numberOf = listNumbersOn(db, sectionId, today);
  // Both ends are included: from 2 to 4 gives 2, 3 and 4, labelled Week 3 to Week 5. If `toWeek`
  // is before `fromWeek`, the list is empty.
  const weeks = Array.from({ length: Math.max(toWeek - fromWeek + 1, 0) }, (_, index) => fromWeek + index);
  return {
    payload: {
      'ID-GN': {
        weeks: weeks.map((week) => ({
          week,
          label: `Week ${week + 1}`,
          jobs: jobHoldersIn(db, sectionId, week, today, numberOf),
        })),
      },
    },
    params: { ...ofClass(db, sectionId), weekLabel: `Weeks ${fromWeek + 1}–${toWeek + 1}` },
  };
}

export function groupPrintData(db: Db, groupSetId: string): DocumentData<'group-print'> {
  const set = readGroupSet(db, groupSetId);
  if (!set) throw new GroupsError('That grouping no longer exists.');
  // The list numbers are those of today, even if the grouping was made earlier.
  const numberOf = listNumbersOn(db, set.sectionId, todayIso());
  // `members` and `listNumbers` are parallel lists, so both must keep the order of the group. The
  // label falls back to the date only if the name is null or undefined.
  return {
    payload: {
      'ID-GN': {
        groups: set.groups.map(({ label, members }) => ({
          label,
          members: members.map(({ goesBy }) => goesBy),
          listNumbers: members.map(({ id }) => numberOf(id)),
        })),
      },
    },
    params: { ...ofClass(db, set.sectionId), setLabel: set.name ?? `Groups · ${set.generatedOn}` },
  };
}
