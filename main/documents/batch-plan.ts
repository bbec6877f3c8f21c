import type { BatchStudent } from '#shared/documents/batch';
import type { MatrixRow } from '#shared/export/matrix';
import { BatchError } from './error';

/** Plans a run of documents. A run that cannot work is refused before any document is made. */

export type BatchOutput = 'combined' | 'per-student';

export interface BatchJob extends BatchStudent {
  /** The child whose files the document is saved to, or null if it is not saved there. */
  fileUnder: string | null;
}

export interface BatchPlan {
  templateId: string;
  /** Whether all copies go into one PDF. */
  combined: boolean;
  /** One for each child, in the order in which `planBatch` got the children. */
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

/** Refuses a document without data about a child: every copy would be the same. */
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

/** Returns a name in a form that can be part of a file or folder name on any disk. */
export function inFileName(name: string): string {
  // Keeps combining marks (`\p{M}`). Without them, most names in the scripts of India would be unreadable.
  const kept = name.normalize('NFC').replace(/[^\p{L}\p{M}\p{N}_ -]/gu, '');
  return [...kept.trim().replace(/ +/g, '-')].slice(0, LONGEST_NAME).join('');
}

/** Returns the file or folder name itself, or the first of "…-2.pdf", "…-3.pdf" that is free. */
export function freeFileName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let count = 2; isTaken(free); count += 1) free = name.replace(/(\.pdf)?$/, `-${count}$1`);
  return free;
}
