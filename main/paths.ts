import { existsSync } from 'node:fs';
import { dirname, join, posix, win32 } from 'node:path';
import { Refusal } from '#shared/refusal';

/** Stays the same if the product gets a new name, so that nobody's data has to move. */
export const APP_DIR_NAME = 'Pellwick';
export const DATA_DIR_ENV = 'ORV_DATA_DIR';
export const PROFILE_DIR_NAME = 'chromium-profile';

export interface AppPaths {
  dataDir: string;
  dbPath: string;
  blobDir: string;
  sessionTempDir: string;
  fallbackBackupDir: string;
  configPath: string;
  userDataDir: string;
}

/** Thrown if no data folder can be determined. The blocked screen shows the message. */
class DataDirRefused extends Refusal {}

/** Returns the path of the data folder. Does not create the folder: it may still be refused, and must then be untouched. */
export function resolveDataDir(
  platform: string,
  env: Readonly<Record<string, string | undefined>>,
  override?: string,
): string {
  const paths = platform === 'win32' ? win32 : posix;

  if (override !== undefined) {
    const root = override.trim();
    if (root === '')
      throw new DataDirRefused(
        `${DATA_DIR_ENV} is set but empty. Give it the full path to a folder, or unset it.`,
      );
    if (!paths.isAbsolute(root))
      throw new DataDirRefused(
        `${DATA_DIR_ENV} must be an absolute path — "${root}" is relative, so it would mean a different folder depending on where Orvane was started from.`,
      );
    return root;
  }

  if (platform === 'win32') {
    // Never the roaming folder, which is copied between the teacher's computers. That would corrupt the database.
    if (!env.LOCALAPPDATA)
      throw new DataDirRefused(
        'Windows did not report a local application data folder (%LOCALAPPDATA%). Orvane cannot choose a safe place for your data.',
      );
    return paths.join(env.LOCALAPPDATA, APP_DIR_NAME);
  }
  if (!env.HOME) throw new DataDirRefused('No home directory reported. Orvane cannot start.');
  return platform === 'darwin'
    ? paths.join(env.HOME, 'Library', 'Application Support', APP_DIR_NAME)
    : paths.join(env.HOME, '.local', 'share', APP_DIR_NAME);
}

export function buildAppPaths(dataDir: string): AppPaths {
  return {
    dataDir,
    dbPath: join(dataDir, 'pellwick.sqlite3'),
    blobDir: join(dataDir, 'blobs'),
    sessionTempDir: join(dataDir, 'session-temp'),
    fallbackBackupDir: join(dataDir, 'fallback-backups'),
    configPath: join(dataDir, 'config.json'),
    userDataDir: join(dataDir, PROFILE_DIR_NAME),
  };
}

/** Only this project's source tree has all of these. */
const SOURCE_TREE = ['package.json', 'db/migrations', 'main/bootstrap.ts', 'renderer/screens.ts'];

/** Returns the source tree that contains this folder, if any. Class data must not be stored in it. */
export function findProjectRoot(start: string): string | undefined {
  for (let folder = start; ; folder = dirname(folder)) {
    if (SOURCE_TREE.every((part) => existsSync(join(folder, part)))) return folder;
    if (dirname(folder) === folder) return undefined;
  }
}
