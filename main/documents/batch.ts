import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { BatchDocumentRow, BatchResult, BatchStudent } from '#shared/documents/batch';
import { matrixRow } from '#shared/export/matrix';
import { todayIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import { type Db, sql } from '../db/sql';
import { makeFolder } from '../disk';
import { saveGeneratedDocument } from '../files';
import { teacherFacingError } from '../ipc/door';
import {
  assertOursToWrite,
  type BuiltDocument,
  type DeliveryRequest,
  type DocumentCopy,
  type Printer,
  placeToSave,
  type RenderResult,
  startRun,
} from '../print';
import { classListOn, namesInClass } from '../roster';
import {
  assertBatchable,
  type BatchJob,
  type BatchOutput,
  batchFileName,
  freeFileName,
  planBatch,
} from './batch-plan';
import { BatchError } from './error';

/** Class sets: one document for every child of a list, all in one PDF or each by itself. */

export interface BatchRequest {
  templateId: string;
  output: BatchOutput;
  students: readonly BatchStudent[];
  /** Each document also goes into that child's own files. */
  saveToStudentFile: boolean;
  /** What is about no child, on every copy. */
  params?: Readonly<Record<string, string>>;
  /** Absent: only to see whether they can be made. */
  delivery?: DeliveryRequest['kind'];
  /** For one PDF. */
  savePath?: string;
  /** For one PDF without a path. Nothing when the teacher closed the box. */
  askSavePath?: () => Promise<string | undefined>;
  /** For a file per child. */
  saveDir?: string;
  /** For a print per child. */
  deviceName?: string;
}

/** Called once for each child, in order. */
export type BuildFor = (studentId: string) => Pick<BuiltDocument, 'payload' | 'params'>;

export async function runBatch(
  db: Db,
  blobs: BlobStore,
  engine: Printer,
  request: BatchRequest,
  build: BuildFor,
): Promise<BatchResult> {
  const { templateId } = request;
  const row = matrixRow(templateId);
  if (!row) throw new BatchError(`${templateId} is not in the export matrix.`);
  assertBatchable(row);
  const { combined, jobs } = planBatch(request);
  const copyFor = (studentId: string): DocumentCopy => {
    const { payload, params } = build(studentId);
    return { payload, params: { ...request.params, ...params } };
  };
  return combined
    ? oneForAll(engine, request, jobs, copyFor)
    : oneEach(db, blobs, engine, request, jobs, copyFor);
}

type CopyFor = (studentId: string) => DocumentCopy;

/** One PDF of so many copies. It arrives or it does not, and every child's document with it. */
async function oneForAll(
  engine: Printer,
  request: BatchRequest,
  jobs: readonly BatchJob[],
  copyFor: CopyFor,
): Promise<BatchResult> {
  const { templateId, params, delivery: kind = 'preview', askSavePath } = request;
  const today = todayIso();
  const rows = (made: Partial<BatchDocumentRow>) =>
    jobs.map((job) => ({ ...notMade(templateId, job, today), ...made }));
  const savePath =
    kind === 'save' ? await placeToSave(request.savePath, async () => askSavePath?.()) : undefined;
  if (kind === 'save' && !savePath)
    return {
      templateId,
      documents: rows({}),
      combined: true,
      stripped: [],
      delivery: null,
      delivered: false,
      failureReason: 'nothing was written — you closed the save box.',
      savedTo: null,
    };

  // The page opens while its data is read.
  const run = startRun(engine, [templateId]);
  const send = async () => {
    const copies = jobs.map(({ studentId }) => copyFor(studentId));
    return run.send({ templateId, params, copies }, { kind, savePath });
  };
  const { result, delivery } = await send().finally(run.end);
  const reached = delivery.printed || delivery.savedTo !== null;
  const failureReason = reached
    ? incompleteReason(result, 'The class set')
    : (delivery.failureReason ?? notSentReason(kind));
  const { pagesNotMade, stripped } = result;
  const delivered = failureReason === null;
  return {
    templateId,
    documents: rows({ bytes: result.pdf.length, delivered, pagesNotMade, stripped }),
    combined: true,
    stripped,
    delivery,
    delivered,
    failureReason,
    savedTo: delivery.savedTo,
  };
}

/** One document after another. What stops the run halfway leaves the earlier ones where they went. */
async function oneEach(
  db: Db,
  blobs: BlobStore,
  engine: Printer,
  request: BatchRequest,
  jobs: readonly BatchJob[],
  copyFor: CopyFor,
): Promise<BatchResult> {
  const { templateId, delivery: kind = 'preview', deviceName } = request;
  const folder = kind === 'save' ? request.saveDir : undefined;
  if (kind === 'save' && !folder)
    throw new BatchError('Saving one file per student needs a folder to put them in.');
  if (folder) {
    assertOursToWrite(folder);
    makeFolder(folder);
  }
  const today = todayIso();
  const toFree = freeNamesIn(folder);
  const documents: BatchDocumentRow[] = [];
  let failureReason: string | null = null;
  const run = startRun(
    engine,
    jobs.map(() => templateId),
  );
  const make = async (job: BatchJob) => {
    const copy = copyFor(job.studentId);
    const fileName = toFree(batchFileName(templateId, job.goesBy, today));
    const { result, delivery } = await run.send(
      { templateId, ...copy },
      {
        kind,
        ...(kind === 'print' && { silent: true, deviceName }),
        ...(folder && { savePath: join(folder, fileName) }),
      },
      job.goesBy,
    );
    const { pdf, pagesNotMade, stripped } = result;
    const incomplete = incompleteReason(result, `${job.goesBy}’s document`);
    const sent = delivery.printed || delivery.savedTo !== null;
    const row: BatchDocumentRow = {
      ...notMade(templateId, job, today),
      fileName,
      bytes: pdf.length,
      delivered: sent && !incomplete,
      pagesNotMade,
      stripped,
    };
    // It is on paper or on the disk by now, whatever becomes of its filing.
    documents.push(row);
    if (job.fileUnder) {
      const document = { studentId: job.fileUnder, templateId, pdf, name: fileName };
      row.attachmentId = saveGeneratedDocument(db, blobs, document).id;
    }
    const reached = sent || (kind === 'preview' && row.attachmentId !== null);
    row.delivered = reached && !incomplete;
    if (!row.delivered)
      failureReason ??= (reached && incomplete) || delivery.failureReason || notSentReason(kind);
  };

  try {
    for (const job of jobs) await make(job);
  } catch (error) {
    if (documents.length === 0) throw error;
    failureReason = teacherFacingError(templateId, error);
  } finally {
    run.end();
  }
  const unmade = jobs.slice(documents.length).map((job) => notMade(templateId, job, today));
  const delivered = failureReason === null;
  return {
    templateId,
    documents: [...documents, ...unmade],
    combined: false,
    stripped: [...new Set(documents.flatMap(({ stripped }) => stripped))],
    delivery: null,
    delivered,
    failureReason,
    savedTo: delivered ? (folder ?? null) : null,
  };
}

/**
 * Gives each name once. No name holds a period, so an earlier run can have left the same one in the folder;
 * and some disks take "kai" for "Kai".
 */
function freeNamesIn(folder: string | undefined): (fileName: string) => string {
  const given = new Set<string>();
  return (fileName) => {
    const free = freeFileName(
      fileName,
      (name) => given.has(name.toLowerCase()) || (folder !== undefined && existsSync(join(folder, name))),
    );
    given.add(free.toLowerCase());
    return free;
  };
}

const notMade = (
  templateId: string,
  { fileUnder: _, ...student }: BatchJob,
  date: string,
): BatchDocumentRow => ({
  ...student,
  fileName: batchFileName(templateId, student.goesBy, date),
  bytes: 0,
  attachmentId: null,
  delivered: false,
  pagesNotMade: 0,
  stripped: [],
});

/** Why a document that went out is not whole, or null. */
export function incompleteReason(
  { pagesNotMade, renderReported }: Pick<RenderResult, 'pagesNotMade' | 'renderReported'>,
  subject: string,
): string | null {
  if (pagesNotMade > 0) return pagesNotMadeReason(pagesNotMade, subject);
  return renderReported
    ? null
    : `${subject} took too long to draw and may be empty. Look at it, and make it again from this screen.`;
}

export function pagesNotMadeReason(pages: number, subject: string): string {
  return `${subject} has ${pages === 1 ? 'a page' : `${pages} pages`} that could not be made; the sheet in its place says so. Make it again from this screen. If the sheet comes back, keep it and report which document it names.`;
}

export function notSentReason(kind: DeliveryRequest['kind']): string {
  return kind === 'preview'
    ? 'Nothing was printed or saved — this run only checked that the documents assemble.'
    : 'The document did not reach its destination.';
}

/** The class as it was on that date. */
export function batchRoster(db: Db, sectionId: string, asOf = todayIso()): BatchStudent[] {
  const ids = classListOn(db, sectionId, asOf).map(({ id }) => id);
  const nameOf = namesInClass(db, sectionId, ids);
  return ids.map((studentId) => ({ studentId, goesBy: nameOf(studentId) }));
}

const ABOUT_A_PERIOD = ['report-card', 'progress-report'];

/**
 * A set about a grading period is for the class as that period left it, also when it is made months later. Any other one is
 * for the class of today, whichever period stands on the screen.
 */
export function batchAsOf(
  db: Db,
  { templateId, gradingPeriodId }: { templateId: string; gradingPeriodId?: string },
): string {
  const today = todayIso();
  if (!ABOUT_A_PERIOD.includes(templateId)) return today;
  const end = sql<{ end_date: string }>(db, 'SELECT end_date FROM grading_period WHERE id = ?').get(
    gradingPeriodId ?? '',
  )?.end_date;
  return end !== undefined && end < today ? end : today;
}
