import { existsSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { Dialogs, FileFilter } from '../types';
import { askInOwnDialog, type ShowDialog } from './own-dialogs';
import { isInstalled, type Outcome, run } from './run';

interface FileQuestion {
  purpose: 'open' | 'save' | 'folder';
  title: string;
  folder?: string;
  fileName?: string;
  filters?: FileFilter[];
  several?: boolean;
}

interface Command {
  command: string;
  args: string[];
}

/** Asks for files in the desktop's own dialog if it has one, and otherwise in a dialog of ours. */
export function createDialogs(showDialog: ShowDialog, showOverPage: ShowDialog): Dialogs {
  /**
   * A click beside the desktop's dialog can hide it behind our window. So our window says meanwhile that the dialog is open,
   * and has a button that opens it again in front.
   */
  async function askInDesktop(dialog: Command, title: string): Promise<Outcome> {
    for (;;) {
      const given = new AbortController();
      const closed = new AbortController();
      const outcome = runDialog(dialog, given.signal).finally(() => closed.abort());
      const wish = askInOwnDialog(showOverPage, { kind: 'elsewhere', title }, closed.signal).catch(
        () => outcome,
      );
      await Promise.race([outcome, wish]);
      if (closed.signal.aborted) return outcome;
      given.abort();
      if ((await wish) !== 'again') return { code: 1, output: '', complaint: '' };
    }
  }

  async function askForFiles(question: FileQuestion): Promise<string[]> {
    const inDesktop = desktopDialog(question);
    if (inDesktop) {
      const { code, output, complaint } = await askInDesktop(inDesktop, question.title);
      if (code === 0) return output.split('\n').filter((path) => path !== '');
      if (code === 1) return [];
      console.warn(`[startup] ${inDesktop.command} could not ask for a file: ${complaint}`);
    }
    const { filters = [], ...rest } = question;
    const named = filters.flatMap((filter) => filter.extensions);
    const extensions = named.includes('*') ? [] : named;
    const chosen = await askInOwnDialog(showDialog, { kind: 'files', ...rest, extensions });
    return Array.isArray(chosen) ? chosen.map(String) : [];
  }

  return {
    openFiles: (dialog) => askForFiles({ purpose: 'open', ...dialog }),
    chooseFolder: async (dialog) => (await askForFiles({ purpose: 'folder', ...dialog }))[0],
    async chooseSavePath(dialog) {
      const extensions = dialog.filters?.[0]?.extensions ?? [];
      let question: FileQuestion = { purpose: 'save', ...dialog };
      for (;;) {
        const [path] = await askForFiles(question);
        // A dot does not make an extension: “Grades 2.5” still needs one of those that the dialog offers.
        const isComplete = extensions.some((extension) => path?.toLowerCase().endsWith(`.${extension}`));
        if (!path || isComplete || extensions.length === 0) return path;
        const complete = `${path}.${extensions[0]}`;
        if (!existsSync(complete)) return complete;
        // The file exists. The teacher typed no extension, so she was not asked about it. The dialog opens again to ask.
        question = { ...question, folder: dirname(complete), fileName: basename(complete) };
      }
    },
    askConsent: async (dialog) => (await askInOwnDialog(showDialog, { kind: 'consent', ...dialog })) === true,
    async showError(title, message) {
      try {
        await askInOwnDialog(showDialog, { kind: 'error', title, message });
      } catch {
        // The error may be that our own windows cannot be drawn. Then the desktop's dialog program shows it.
        const program = dialogProgram();
        const text =
          program === 'zenity' ? ['--no-markup', `--text=${message}`, '--error'] : ['--error', message];
        if (program) await runDialog({ command: program, args: ['--title', title, ...text] });
      }
    },
  };
}

/**
 * Runs a dialog of the desktop, which ends when this program ends. The dialog would add the chosen file to the desktop's
 * list of recent files, where a child's name must not appear. So it gets another data folder, which is deleted afterwards.
 * KDE also has such a list among its settings. So its dialog gets another settings folder, too, and reads the teacher's own
 * settings as if they were the system's.
 */
async function runDialog({ command, args }: Command, signal?: AbortSignal): Promise<Outcome> {
  const { XDG_RUNTIME_DIR, XDG_CONFIG_HOME, XDG_CONFIG_DIRS } = process.env;
  // Always the same folder, because KDE keeps a large index for each data folder that it has ever had.
  const writes = join(XDG_RUNTIME_DIR || homedir(), '.orvane-dialog');
  const places = [`XDG_DATA_HOME=${writes}`];
  if (command === 'kdialog') {
    const settings = [XDG_CONFIG_HOME || join(homedir(), '.config'), XDG_CONFIG_DIRS || '/etc/xdg'];
    places.push(`XDG_CONFIG_HOME=${writes}`, `XDG_CONFIG_DIRS=${settings.join(':')}`);
  }
  try {
    return await run('setpriv', ['--pdeathsig', 'TERM', 'env', ...places, command, ...args], { signal });
  } finally {
    rmSync(writes, { recursive: true, force: true, maxRetries: 5 });
  }
}

function dialogProgram(): 'kdialog' | 'zenity' | undefined {
  const isKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE');
  const inOrder = isKde ? (['kdialog', 'zenity'] as const) : (['zenity', 'kdialog'] as const);
  return inOrder.find(isInstalled);
}

function desktopDialog(question: FileQuestion): Command | undefined {
  const { purpose, title, folder = '', fileName = '', filters = [], several } = question;
  const start = join(folder, fileName) + (purpose === 'save' || !folder ? '' : '/');
  const program = dialogProgram();
  const patterns = ({ extensions }: FileFilter) =>
    extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`)).join(' ');

  if (program === 'kdialog') {
    const action = { open: '--getopenfilename', save: '--getsavefilename', folder: '--getexistingdirectory' }[
      purpose
    ];
    const kinds = filters.map((filter) => `${filter.name} (${patterns(filter)})`).join('\n');
    const args = ['--title', title, ...(several ? ['--multiple', '--separate-output'] : []), action, start];
    return { command: 'kdialog', args: kinds && purpose !== 'folder' ? [...args, kinds] : args };
  }
  if (program === 'zenity') {
    const args = ['--file-selection', `--title=${title}`, `--filename=${start}`];
    if (purpose === 'folder') args.push('--directory');
    if (purpose === 'save') args.push('--save', '--confirm-overwrite');
    if (several) args.push('--multiple', '--separator=\n');
    for (const filter of filters) args.push(`--file-filter=${filter.name} | ${patterns(filter)}`);
    return { command: 'zenity', args };
  }
}
