import { existsSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import type { Dialogs, FileFilter } from '../types';
import { askInOwnWindow, type OpenDialogWindow } from './own-dialogs';
import { isInstalled, run } from './run';

interface FileQuestion {
  purpose: 'open' | 'save' | 'folder';
  title: string;
  folder?: string;
  fileName?: string;
  filters?: FileFilter[];
  several?: boolean;
}

/** The desktop's own dialog program where there is one, else a window of ours. */
export function createDialogs(openDialogWindow: OpenDialogWindow): Dialogs {
  async function askForFiles(question: FileQuestion): Promise<string[]> {
    const inDesktop = desktopDialog(question);
    if (inDesktop) {
      const { code, output, complaint } = await run(inDesktop.command, inDesktop.args);
      if (code === 0) return output.split('\n').filter((path) => path !== '');
      if (code === 1) return [];
      console.warn(`[startup] ${inDesktop.command} could not ask for a file: ${complaint}`);
    }
    const { filters = [], ...rest } = question;
    const extensions = filters.flatMap((filter) => filter.extensions);
    const chosen = await askInOwnWindow(openDialogWindow, { kind: 'files', ...rest, extensions });
    return Array.isArray(chosen) ? chosen.map(String) : [];
  }

  return {
    openFiles: (dialog) => askForFiles({ purpose: 'open', ...dialog }),
    chooseFolder: async (dialog) => (await askForFiles({ purpose: 'folder', ...dialog }))[0],
    async chooseSavePath(dialog) {
      const extension = dialog.filters?.[0]?.extensions[0];
      let question: FileQuestion = { purpose: 'save', ...dialog };
      for (;;) {
        const [path] = await askForFiles(question);
        if (!path || !extension || extname(path) !== '') return path;
        const complete = `${path}.${extension}`;
        if (!existsSync(complete)) return complete;
        // The dialog asked about writing over the name as typed, not over this one: show it and let it ask.
        question = { ...question, folder: dirname(complete), fileName: basename(complete) };
      }
    },
    async showError(title, message) {
      await askInOwnWindow(openDialogWindow, { kind: 'error', title, message });
    },
  };
}

function desktopDialog(question: FileQuestion): { command: string; args: string[] } | undefined {
  const { purpose, title, folder = '', fileName = '', filters = [], several } = question;
  const start = join(folder, fileName) + (purpose === 'save' || !folder ? '' : '/');
  const isKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE');
  const patterns = ({ extensions }: FileFilter) => extensions.map((extension) => `*.${extension}`).join(' ');

  if (isInstalled('kdialog') && (isKde || !isInstalled('zenity'))) {
    const action = { open: '--getopenfilename', save: '--getsavefilename', folder: '--getexistingdirectory' }[
      purpose
    ];
    const kinds = filters.map((filter) => `${filter.name} (${patterns(filter)})`).join('\n');
    const args = ['--title', title, ...(several ? ['--multiple', '--separate-output'] : []), action, start];
    return { command: 'kdialog', args: kinds && purpose !== 'folder' ? [...args, kinds] : args };
  }
  if (isInstalled('zenity')) {
    const args = ['--file-selection', `--title=${title}`, `--filename=${start}`];
    if (purpose === 'folder') args.push('--directory');
    if (purpose === 'save') args.push('--save', '--confirm-overwrite');
    if (several) args.push('--multiple', '--separator=\n');
    for (const filter of filters) args.push(`--file-filter=${filter.name} | ${patterns(filter)}`);
    return { command: 'zenity', args };
  }
}
