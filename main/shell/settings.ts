import type { ChosenPath, SettingsReply } from '#shared/shell/replies';
import { backupFolderChosen } from '../backup';
import { readRecoveryCardState } from '../keys';
import { documentFolderDefault, mayGoTo, rememberDocumentFolder } from '../print';
import { backupFolder, readAllSettings, writeSetting } from '../settings';
import { requireDb, requirePlatform, state } from '../state';

export function readSettings(): SettingsReply {
  return {
    settings: readAllSettings(requireDb()),
    dataDir: state.paths?.dataDir ?? null,
    conceal: state.conceal?.getSettings() ?? null,
    recoveryCard: readRecoveryCardState(state.config),
    keyReadable: requirePlatform().secureStorage.isKeyReadable(),
  };
}

export function changeSetting(key: string, value: unknown): void {
  writeSetting(requireDb(), key, value);
  if (key === 'backup.folder') backupFolderChosen();
  if (key === 'privacy.idleSeconds' && typeof value === 'number') {
    state.conceal?.updateSettings({ idleSeconds: value });
  }
  if (key === 'privacy.concealEnabled' && typeof value === 'boolean') {
    state.conceal?.updateSettings({ enabled: value });
  }
}

export async function chooseBackupFile(): Promise<ChosenPath> {
  const [path] = await requirePlatform().dialogs.openFiles({
    title: 'Choose a backup file',
    folder: backupFolder() ?? documentsFolder(),
    filters: [{ name: 'Orvane backup', extensions: ['orvbak'] }],
  });
  return chosen(path);
}

type FolderPurpose = 'backup' | 'export' | 'data';

const FOLDER_DIALOGS: Record<FolderPurpose, { title: string; opensIn: () => string }> = {
  backup: { title: 'Choose a backup folder', opensIn: () => backupFolder() ?? documentsFolder() },
  export: { title: 'Choose a folder for saved documents', opensIn: documentFolderDefault },
  data: {
    title: 'Choose where Orvane keeps your data',
    opensIn: () => state.paths?.dataDir ?? requirePlatform().app.userDataFolder(),
  },
};

/** Returns the teacher's choice. Only the folder for `export` is stored here, the others by the screen that asked. */
export async function chooseFolder(purpose: FolderPurpose): Promise<ChosenPath> {
  const { title, opensIn } = FOLDER_DIALOGS[purpose];
  const path = await requirePlatform().dialogs.chooseFolder({ title, folder: opensIn() });
  if (path && purpose === 'export') {
    if (!(await mayGoTo(path))) return chosen(undefined);
    rememberDocumentFolder(path);
  }
  return chosen(path);
}

const documentsFolder = () => requirePlatform().app.knownFolder('documents');

const chosen = (path: string | undefined): ChosenPath =>
  path ? { canceled: false, path } : { canceled: true };
