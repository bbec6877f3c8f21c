import { openDecision } from '#shared/files/active-content';
import type { Attachment, FilePreview, OpenPreparation, OpenResult } from '#shared/files/replies';
import { FILE_LOST } from '#shared/files/sentences';
import type { Viewer } from '../../platform/types';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { ExternalOpenBlocked, openDecryptedFile } from '../security/open-external';
import { betweenCalls, type Steps } from '../steps';
import { FilesError } from './error';
import { readAttachment } from './records';

export const VIEWER_CACHE_NOTE =
  'Orvane decrypts a copy into a temporary folder so your computer can open it, and wipes that folder when you close the app. The program that opens it may keep its own copy in its recent files or its cache — that part is outside this app.';

export interface OpenOptions {
  /** The teacher has accepted the warning about this kind of file. */
  confirmed?: boolean;
  /** The teacher has already read what happens to the decrypted copy. */
  noteShown?: boolean;
}

/** Decides from the name whether the file may be opened. Only then is it decrypted. */
async function prepareOpen(
  blobs: BlobStore,
  { name, blobId }: Attachment,
  { confirmed, noteShown }: OpenOptions,
): Promise<OpenPreparation> {
  const decision = openDecision(name, { confirmed });
  if (!decision.allowed) return decision;
  const path = await whileThere(blobs, blobId, blobs.materialiseForViewing(blobId));
  return { ...decision, path, ...(noteShown ? {} : { cacheNote: VIEWER_CACHE_NOTE }) };
}

/**
 * Runs steps that read a file. If the file is destroyed meanwhile, stops them and throws. No copy of the file is left then.
 */
async function whileThere<T>(blobs: BlobStore, blobId: string, steps: Steps<T>): Promise<T> {
  return (await betweenCalls(steps, () => blobs.isPresent(blobId)).catch(lost)) ?? lost();
}

/**
 * Opens a file in the program that the computer has for it. A refusal is returned and not thrown, because the screen shows
 * it next to the file.
 */
export async function openAttachment(
  db: Db,
  blobs: BlobStore,
  viewer: Pick<Viewer, 'openPath'>,
  attachmentId: string,
  options: OpenOptions,
): Promise<OpenResult> {
  const file = requireFile(db, blobs, attachmentId);
  const prepared = await prepareOpen(blobs, file, options);
  if (!prepared.allowed || !prepared.path) return prepared;
  try {
    await openDecryptedFile(viewer, {
      path: prepared.path,
      originalName: file.name,
      viewingFolders: blobs.viewingCopies.folders,
      confirmed: options.confirmed,
    });
  } catch (error) {
    if (!(error instanceof ExternalOpenBlocked)) throw error;
    return { ...prepared, allowed: false, refusal: error.message };
  }
  return { ...prepared, opened: true };
}

/** Returns the whole file for the preview inside Orvane. */
export async function previewBytes(db: Db, blobs: BlobStore, attachmentId: string): Promise<FilePreview> {
  const { blobId, previewable, contentClass } = requireFile(db, blobs, attachmentId);
  if (!previewable) throw new FilesError('That kind of file has no in-app preview.');
  // A name such as "letter.exe.pdf" has two extensions: one that can be previewed, and one that runs a program.
  if (contentClass === 'active')
    throw new FilesError('That kind of file cannot be opened from inside the app.');
  return whileThere(blobs, blobId, previewInSteps(blobs, blobId));
}

/** Must be a multiple of three. Base64 turns three bytes into four characters, so the texts of such pieces can be joined. */
const PIECE_BYTES = 3 * 256 * 1024;

function* previewInSteps(blobs: BlobStore, blobId: string): Steps<FilePreview> {
  const { metadata, pieces } = yield* blobs.readInSteps(blobId);
  const data = Buffer.concat(pieces);
  let dataUri = `data:${metadata.mime};base64,`;
  for (let at = 0; at < data.length; at += PIECE_BYTES) {
    dataUri += data.toString('base64', at, at + PIECE_BYTES);
    yield;
  }
  return { mime: metadata.mime, dataUri };
}

function requireFile(db: Db, blobs: BlobStore, attachmentId: string): Attachment {
  const file = readAttachment(db, blobs, attachmentId);
  if (!file) throw new FilesError('That file no longer exists.');
  return file;
}

/**
 * Throws the error for a file that cannot be read. An error of the system, such as a full disk, is passed on. Any other
 * error means a missing or damaged container: the details go to the log, and the teacher reads `FILE_LOST`.
 */
function lost(error?: unknown): never {
  if (error instanceof Error && 'code' in error) throw error;
  if (error) console.error(`[blobs] ${(error as Error).message}`);
  throw new FilesError(FILE_LOST);
}
