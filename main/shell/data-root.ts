import { accessSync, constants, lstatSync, mkdirSync, mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '#shared/refusal';
import type { App } from '../../platform/types';
import { APP_DIR_NAME, buildAppPaths, DATA_DIR_ENV, findProjectRoot, resolveDataDir } from '../paths';
import { assertLiveDataLocation, defaultDeps } from '../security/destination';
import { block, state } from '../state';

/**
 * Decides where everything is kept, before the browser opens its profile: later it can no longer be moved.
 * False when the place was refused. Then nothing has been written there.
 */
export function resolvePaths(app: App): boolean {
  try {
    const dataDir = resolveDataDir(process.platform, process.env, process.env[DATA_DIR_ENV]);
    state.classifier = defaultDeps(findProjectRoot(app.folder));
    assertLiveDataLocation(dataDir, state.classifier);
    const paths = buildAppPaths(dataDir);
    for (const folder of [dataDir, paths.userDataDir]) {
      // Closed to other accounts: decrypted files lie in the data folder while they are viewed.
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      accessSync(folder, constants.W_OK);
    }
    keepProfileIn(app, paths.userDataDir);
    state.paths = paths;
    return true;
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    block(
      'Orvane cannot store your data here',
      error instanceof Refusal
        ? reason
        : `This computer does not let Orvane write to its own folder (${reason}). Nothing has been changed. Start the computer again, and if that does not help, show this to whoever looks after it.`,
    );
    keepProfileIn(app, throwawayProfile(app.knownFolder('temp')));
    return false;
  }
}

function keepProfileIn(app: App, profile: string): void {
  app.setUserDataFolder(profile);
  app.setSessionDataFolder(profile);
}

/** All accounts can share one temporary folder, so what has this name there may be somebody else's. */
function throwawayProfile(temp: string): string {
  const folder = join(temp, `${APP_DIR_NAME}-refused-profile`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  return found.isDirectory() && found.uid === process.getuid?.() ? folder : mkdtempSync(`${folder}-`);
}
