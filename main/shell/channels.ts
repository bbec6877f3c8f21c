import type { Handlers } from '#shared/ipc/contract';
import type { ShellReplies } from '#shared/shell/replies';
import { requirePlatform, state } from '../state';
import { acknowledgeCard, createInstallation } from './first-run';
import { applyRestore, previewRestore } from './restore';
import { changeSetting, chooseBackupFile, chooseFolder, readSettings } from './settings';
import { appStatus } from './status';
import { unlockAgain } from './unlock';

export const shellChannels = {
  'app:status': appStatus,
  'app:unlock': ({ passphrase }) => unlockAgain(passphrase),
  'firstrun:create': createInstallation,
  'firstrun:acknowledge-card': acknowledgeCard,
  'settings:read': readSettings,
  'settings:write': ({ key, value }) => {
    changeSetting(key, value);
    return { ok: true };
  },
  'settings:choose-backup-file': chooseBackupFile,
  'settings:choose-folder': ({ purpose }) => chooseFolder(purpose),
  'restore:inspect': previewRestore,
  'restore:apply': applyRestore,
  'print:printers': async () => {
    const printers = await requirePlatform().printers.list();
    return {
      printers: printers.map(({ name, displayName }) => ({ name, displayName: displayName || name })),
    };
  },
  'privacy:conceal': () => {
    state.conceal?.conceal('keypress');
    return { concealed: true };
  },
  'privacy:reveal': () => {
    state.conceal?.reveal();
    return { concealed: false };
  },
} satisfies Handlers<keyof ShellReplies>;
