import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Switches } from './browser/process';
import { claimSingleInstance, type Instance } from './desktop/single-instance';
import { knownFolder } from './known-folders';
import { signal } from './signal';
import type { App } from './types';

interface Windows {
  start(): void;
  close(): Promise<void>;
  onAllClosed(listener: () => void): void;
}

export interface Folders {
  userData: string;
  session: string;
}

export function createApp(switches: Switches, folders: Folders, windows: Windows): App {
  const folder = applicationFolder();
  const { version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const secondInstance = signal();
  const lastSteps: (() => void | Promise<void>)[] = [];
  let instance: Instance | undefined;
  let quitting = false;
  let exitCode = 0;

  async function end(): Promise<void> {
    await windows.close();
    for (const step of lastSteps) {
      try {
        await step();
      } catch (error) {
        console.error('[startup] a step at the end failed:', error);
      }
    }
    process.exit(exitCode);
  }

  function quit(code = 0): void {
    if (quitting) return;
    quitting = true;
    exitCode = code;
    instance?.leave();
    void end();
  }

  return {
    version,
    folder,
    packaged: !existsSync(join(folder, 'tsconfig.json')),
    knownFolder,
    addSwitch: (name, value) => void switches.add(name, value),
    setUserDataFolder(userData) {
      folders.userData = userData;
    },
    setSessionDataFolder(session) {
      folders.session = session;
    },
    userDataFolder: () => folders.userData,
    claimSingleInstance() {
      instance = claimSingleInstance(folders.userData, secondInstance.emit);
      return instance !== undefined;
    },
    onSecondInstance: secondInstance.on,
    async whenReady() {
      for (const end of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(end, () => quit());
      windows.start();
    },
    onWindowAllClosed: windows.onAllClosed,
    onBeforeQuit: (step) => void lastSteps.push(step),
    quit,
    exit: (code) => process.exit(code),
  };
}

/** Returns the nearest folder above the running file that has a `package.json`. */
function applicationFolder(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'package.json'))) folder = dirname(folder);
  return folder;
}
