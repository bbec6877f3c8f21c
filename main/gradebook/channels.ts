import type { GradebookReplies } from '#shared/gradebook/replies';
import type { Handlers } from '#shared/ipc/contract';
import { addDays, todayIso } from '#shared/time';
import { listSubjects } from '../db/year';
import { deliverCsv } from '../export';
import { requireDb } from '../state';
import { studentAcademics } from './academics';
import { buildGrid, missingWork, previewVoidAssignment } from './compute';
import { exportGradebookCsv } from './export';
import {
  copyAssignmentTo,
  createAssignment,
  createCategory,
  ensureSubjectConfig,
  listRemovedAssignments,
  moveAssignmentPeriod,
  readScale,
  readSubjectConfig,
  setScores,
  updateAssignment,
  updateCategory,
  updateSubjectConfig,
  voidAssignment,
} from './store';

export const gradebookChannels = {
  'subject:list': ({ sectionId }) => {
    const db = requireDb();
    const subjects = listSubjects(db, sectionId);
    for (const subject of subjects) ensureSubjectConfig(db, subject.id);
    return { subjects };
  },
  'grade:grid': ({ subjectId, gradingPeriodId }) => {
    const db = requireDb();
    ensureSubjectConfig(db, subjectId);
    return buildGrid(db, subjectId, gradingPeriodId);
  },
  'grade:set-scores': ({ scores }) => {
    setScores(requireDb(), scores);
    return { written: scores.length };
  },
  'grade:create-assignment': (assignment) => createAssignment(requireDb(), assignment),
  'grade:update-assignment': ({ assignmentId, changes }) =>
    updateAssignment(requireDb(), assignmentId, changes),
  'grade:preview-void-assignment': ({ assignmentId }) => previewVoidAssignment(requireDb(), assignmentId),
  'grade:void-assignment': ({ assignmentId, reason }) => {
    voidAssignment(requireDb(), assignmentId, reason);
    return { ok: true };
  },
  'grade:removed-assignments': ({ subjectId, gradingPeriodId }) => ({
    assignments: listRemovedAssignments(requireDb(), subjectId, gradingPeriodId),
  }),
  'grade:move-assignment-period': ({ assignmentId, gradingPeriodId }) => {
    moveAssignmentPeriod(requireDb(), assignmentId, gradingPeriodId);
    return { ok: true };
  },
  'grade:copy-assignment': ({ assignmentId, ...target }) =>
    copyAssignmentTo(requireDb(), assignmentId, target),
  'grade:config': ({ subjectId }) => {
    const db = requireDb();
    ensureSubjectConfig(db, subjectId);
    return { config: readSubjectConfig(db, subjectId), scale: readScale(db, subjectId) };
  },
  'grade:update-config': ({ subjectId, ...changes }) => updateSubjectConfig(requireDb(), subjectId, changes),
  'grade:create-category': ({ subjectId, ...category }) => createCategory(requireDb(), subjectId, category),
  'grade:update-category': ({ categoryId, ...changes }) => {
    updateCategory(requireDb(), categoryId, changes);
    return { ok: true };
  },
  'grade:missing-work': ({ sectionId, yearId, asOf = todayIso() }) => {
    // Ends the count a year from today at the latest. `missingWork` goes through the days one by one, so a date in the year
    // 9999 would block the program for seconds.
    const [until] = [asOf, addDays(todayIso(), 366)].sort();
    return { rows: missingWork(requireDb(), sectionId, yearId, until) };
  },
  'grade:export-csv': ({ sectionId, gradingPeriodId, ...request }) =>
    deliverCsv(exportGradebookCsv(requireDb(), sectionId, gradingPeriodId), request, {
      title: 'Save the gradebook export',
      fileName: 'gradebook.csv',
    }),
  'grade:academics': ({ studentId, yearId, gradingPeriodId }) =>
    studentAcademics(requireDb(), studentId, yearId, gradingPeriodId),
} satisfies Handlers<keyof GradebookReplies>;
