import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join, resolve } from 'node:path';
import { knownFolder } from '../known-folders';
import type { Printer } from '../types';

export type DialogQuestion =
  | { kind: 'error'; title: string; message: string }
  /** Shown while a dialog of the desktop is open, which has this title and can be hidden behind our window. */
  | { kind: 'elsewhere'; title: string }
  /** `confirm` is the text of the button that agrees. */
  | { kind: 'consent'; title: string; message: string; confirm: string }
  | { kind: 'print'; title: string; printers: Printer[] }
  | {
      kind: 'files';
      title: string;
      purpose: 'open' | 'save' | 'folder';
      folder?: string;
      fileName?: string;
      several?: boolean;
      /** Without the dot. If empty, the dialog shows every file. */
      extensions: string[];
    };

export interface FolderListing {
  folder: string;
  folders: string[];
  files: string[];
  places: { name: string; folder: string }[];
  /** The reason, if the folder cannot be shown. `folders` and `files` do not count then. */
  problem?: string;
}

/** Draws a dialog over the program's window, answers its calls with `answerCall`, and resolves to the teacher's answer. */
export type ShowDialog = (
  answerCall: (channel: string, payload: unknown) => unknown,
  unwanted?: AbortSignal,
) => Promise<unknown>;

/** Asks the teacher in a dialog of our own. Resolves to undefined if she cancels, or if `unwanted` aborts. */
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
  // Puts “Quiz 2” before “Quiz 10”. Created only here: the first collator of a process would delay its start.
  const byName = new Intl.Collator(undefined, { numeric: true }).compare;
  listing.folders.sort(byName);
  listing.files.sort(byName);
  return listing;
}

/** The folders that the dialog offers as buttons: the teacher's own ones, and the drives that are plugged in. */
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
