import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join, resolve } from 'node:path';
import { knownFolder } from '../known-folders';
import type { Printer } from '../types';

export type DialogQuestion =
  | { kind: 'error'; title: string; message: string }
  /** Another program asks, in a window of this title that can lie behind ours. */
  | { kind: 'elsewhere'; title: string }
  /** The text of the button that agrees is `confirm`. */
  | { kind: 'consent'; title: string; message: string; confirm: string }
  | { kind: 'print'; title: string; printers: Printer[] }
  | {
      kind: 'files';
      title: string;
      purpose: 'open' | 'save' | 'folder';
      folder?: string;
      fileName?: string;
      several?: boolean;
      /** Without the point; every file when empty. */
      extensions: string[];
    };

export interface FolderListing {
  folder: string;
  folders: string[];
  files: string[];
  places: { name: string; folder: string }[];
  /** Why the folder cannot be shown; everything else is then empty. */
  problem?: string;
}

/** Draws the dialog over the program's window, passes its questions on and resolves to its answer. */
export type ShowDialog = (
  answerCall: (channel: string, payload: unknown) => unknown,
  unwanted?: AbortSignal,
) => Promise<unknown>;

/** Asks with a dialog of our own. Nothing comes back when the teacher cancelled, or when nobody waits for it any more. */
export function askInOwnDialog(
  show: ShowDialog,
  question: DialogQuestion,
  unwanted?: AbortSignal,
): Promise<unknown> {
  const extensions = question.kind === 'files' ? question.extensions : [];
  return show((channel, payload) => {
    if (channel === 'question') return question;
    if (channel === 'list') return listFolder(String(payload ?? knownFolder('home')), extensions);
    if (channel === 'exists') return existsSync(String(payload));
    if (channel === 'make-folder') return makeFolder(payload as { folder: string; name: string });
  }, unwanted);
}

function listFolder(wanted: string, extensions: string[]): FolderListing {
  const folder = resolve(wanted);
  const listing: FolderListing = { folder, folders: [], files: [], places: places() };
  try {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      if (entry.name.startsWith('.')) continue;
      const isFolder = entry.isSymbolicLink()
        ? statSync(join(folder, entry.name), { throwIfNoEntry: false })?.isDirectory()
        : entry.isDirectory();
      const fits =
        extensions.length === 0 || extensions.some((end) => entry.name.toLowerCase().endsWith(`.${end}`));
      if (isFolder) listing.folders.push(entry.name);
      else if (fits) listing.files.push(entry.name);
    }
  } catch {
    return { ...listing, problem: `“${folder}” cannot be opened. Choose another folder.` };
  }
  // “Quiz 2” stands before “Quiz 10”. Made here, since the first collator of a process would hold up its start.
  const byName = new Intl.Collator(undefined, { numeric: true }).compare;
  listing.folders.sort(byName);
  listing.files.sort(byName);
  return listing;
}

/** Where a teacher's files are: in her own folders, and on what is plugged in. */
function places(): FolderListing['places'] {
  const drives = [`/media/${userInfo().username}`, `/run/media/${userInfo().username}`].flatMap((folder) =>
    existsSync(folder) ? readdirSync(folder).map((name) => ({ name, folder: join(folder, name) })) : [],
  );
  return [
    { name: 'Home', folder: knownFolder('home') },
    { name: 'Documents', folder: knownFolder('documents') },
    { name: 'Downloads', folder: knownFolder('downloads') },
    ...drives,
  ].filter((place) => existsSync(place.folder));
}

function makeFolder({ folder, name }: { folder: string; name: string }): string | undefined {
  if (!name || name.includes('/') || name.startsWith('.'))
    return 'Give the folder a name without a slash or a point in front.';
  try {
    mkdirSync(join(folder, name), { recursive: true });
  } catch {
    return `A folder cannot be made in “${folder}”.`;
  }
}
