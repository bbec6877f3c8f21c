import type { BatchStudent } from '#shared/documents/batch';
import type { MatrixRow } from '#shared/export/matrix';
import { BatchError } from './error';

/** What a run will make, decided before anything is made. */

export type BatchOutput = 'combined' | 'per-student';

export interface BatchJob extends BatchStudent {
  /** Whose files the document goes into: this child's or nobody's. */
  fileUnder: string | null;
}

export interface BatchPlan {
  templateId: string;
  /** One PDF that holds everybody's copy. */
  combined: boolean;
  /** In the order of the list. */
  jobs: BatchJob[];
}

export function planBatch(run: {
  templateId: string;
  output: BatchOutput;
  students: readonly BatchStudent[];
  saveToStudentFile: boolean;
}): BatchPlan {
  const { templateId, output, students, saveToStudentFile } = run;
  if (students.length === 0) throw new BatchError('There is nobody in this batch.');
  if (new Set(students.map(({ studentId }) => studentId)).size < students.length)
    throw new BatchError('The same student appears twice in this batch.');
  const combined = output === 'combined';
  if (combined && saveToStudentFile)
    throw new BatchError(
      'A combined PDF holds every student’s copy, so it cannot be filed to a student’s file. Choose one file per student to save them.',
    );
  return {
    templateId,
    combined,
    jobs: students.map((student) => ({
      ...student,
      fileUnder: saveToStudentFile ? student.studentId : null,
    })),
  };
}

/** A document without anything about a child would come out the same for everybody. */
export function assertBatchable({ templateId, groups }: Pick<MatrixRow, 'templateId' | 'groups'>): void {
  if (groups.length === 0)
    throw new BatchError(
      `${templateId} carries no student fields, so there is nothing to split per student.`,
    );
}

const LONGEST_NAME = 40;

/** "report-card-Kai-KJ-2026-12-18.pdf" for Kai (K.J.). */
export function batchFileName(templateId: string, goesBy: string, date: string): string {
  return `${templateId}-${inFileName(goesBy) || 'student'}-${date}.pdf`;
}

/** What of a name can stand in the name of a file or folder, on any disk. */
export function inFileName(name: string): string {
  // Marks belong to their letter: without them most names in the scripts of India could not be read.
  const kept = name.normalize('NFC').replace(/[^\p{L}\p{M}\p{N}_ -]/gu, '');
  return [...kept.trim().replace(/ +/g, '-')].slice(0, LONGEST_NAME).join('');
}

/** The name of a file or folder, or the first of “…-2.pdf”, “…-3.pdf” that is free. */
export function freeFileName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let count = 2; isTaken(free); count += 1) free = name.replace(/(\.pdf)?$/, `-${count}$1`);
  return free;
}
