import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { App } from '../../platform/types';
import { Refusal } from '../../shared/refusal';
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
    keepProfileIn(app, paths.userDataDir, dataDir);
    state.paths = paths;
    return true;
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    block(
      'Orvane cannot store your data here',
      error instanceof Refusal ? reason : `This computer did not let Orvane make its folder (${reason}).`,
    );
    keepProfileIn(app, join(app.knownFolder('temp'), `${APP_DIR_NAME}-refused-profile`));
    return false;
  }
}

/** Closed to other accounts: decrypted files lie in the data folder while they are viewed. */
function keepProfileIn(app: App, profile: string, ...parents: string[]): void {
  for (const folder of [...parents, profile]) mkdirSync(folder, { recursive: true, mode: 0o700 });
  app.setUserDataFolder(profile);
  app.setSessionDataFolder(profile);
}
