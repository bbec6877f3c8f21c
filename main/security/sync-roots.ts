import { type ClassifierDeps, pathRules } from './computer';

/** A folder whose content a sync program copies to its provider. */
export interface SyncRoot {
  provider: string;
  path: string;
  discoveredVia: string;
}

/** Finds the sync folders, if possible where their providers register them: a folder's name alone proves nothing. */
export function discoverSyncRoots(deps: ClassifierDeps): SyncRoot[] {
  const roots = new Map<string, SyncRoot>();
  for (const root of candidates(deps)) {
    const path = root.path.trim();
    if (path === '' || !pathRules(deps).isAbsolute(path)) continue;
    const known = path.toLowerCase();
    if (!roots.has(known)) roots.set(known, { ...root, path });
  }
  return [...roots.values()];
}

function candidates(deps: ClassifierDeps): SyncRoot[] {
  if (deps.platform === 'win32') return [...oneDrive(deps), ...dropbox(deps), ...profileFolders(deps)];
  if (deps.platform === 'darwin') return [...cloudStorage(deps), ...mobileDocuments(deps)];
  return [];
}

function oneDrive({ env }: ClassifierDeps): SyncRoot[] {
  return ['OneDrive', 'OneDriveConsumer', 'OneDriveCommercial'].map((name) => ({
    provider: 'OneDrive',
    path: env[name] ?? '',
    discoveredVia: `env:${name}`,
  }));
}

function dropbox(deps: ClassifierDeps): SyncRoot[] {
  const { join } = pathRules(deps);
  return [deps.env.LOCALAPPDATA, deps.env.APPDATA].flatMap((base) => {
    if (!base) return [];
    const folder = join(base, 'Dropbox');
    const info = join(folder, 'info.json');
    if (!deps.exists(info)) return [];
    try {
      return dropboxAccounts(deps.readFile(info)).map((path) => ({
        provider: 'Dropbox',
        path,
        discoveredVia: 'Dropbox info.json',
      }));
    } catch {
      return [{ provider: 'Dropbox', path: folder, discoveredVia: 'Dropbox info.json (unreadable)' }];
    }
  });
}

function dropboxAccounts(text: string): string[] {
  const accounts: unknown = JSON.parse(text);
  if (typeof accounts !== 'object' || accounts === null) throw new Error('no accounts');
  return Object.values(accounts)
    .map((account: { path?: unknown } | null) => account?.path)
    .filter((path) => typeof path === 'string');
}

function profileFolders(deps: ClassifierDeps): SyncRoot[] {
  const profile = deps.env.USERPROFILE;
  if (!profile) return [];
  return [
    ['My Drive', 'Google Drive'],
    ['Google Drive', 'Google Drive'],
    ['iCloudDrive', 'iCloud Drive'],
  ]
    .map(([name = '', provider = '']) => ({
      provider,
      path: pathRules(deps).join(profile, name),
      discoveredVia: `user-profile root (${name})`,
    }))
    .filter((root) => deps.exists(root.path));
}

function cloudStorage(deps: ClassifierDeps): SyncRoot[] {
  if (!deps.env.HOME) return [];
  const { join } = pathRules(deps);
  const folder = join(deps.env.HOME, 'Library', 'CloudStorage');
  if (!deps.exists(folder)) return [];
  try {
    return deps.readDir(folder).map((name) => ({
      provider: name.split('-')[0] || name,
      path: join(folder, name),
      discoveredVia: 'file-provider domain',
    }));
  } catch {
    return [{ provider: 'CloudStorage', path: folder, discoveredVia: 'file-provider domain (unreadable)' }];
  }
}

function mobileDocuments(deps: ClassifierDeps): SyncRoot[] {
  if (!deps.env.HOME) return [];
  const path = pathRules(deps).join(deps.env.HOME, 'Library', 'Mobile Documents');
  return deps.exists(path) ? [{ provider: 'iCloud Drive', path, discoveredVia: 'Mobile Documents' }] : [];
}
