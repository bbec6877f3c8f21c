import { platform } from '../platform';
import type { Dialogs } from '../platform/types';
import { followClock, setClock } from '../sample/clock';

/**
 * Starts the program for the tests: as usual, but in an invisible browser, with two displays, and with dialogs that the test
 * answers. Only this file can do that. The program itself has no setting for it.
 */

export type ToProgram = { choose: string[] } | { clock: string };
/** `profile`, the folder of the browser's profile, is sent whenever a page has loaded. */
export type FromProgram = { profile: string } | { asked: unknown };

const tell = (message: FromProgram) => process.send?.(message);

const choices: string[][] = [];
process.on('message', (message: ToProgram) => {
  if ('clock' in message) setClock(message.clock);
  else choices.push(message.choose);
});
process.channel?.unref();

/** Without an answer from the test the dialog is cancelled. */
function ask(dialog: unknown): string[] {
  tell({ asked: dialog });
  return choices.shift() ?? [];
}

const dialogs: Dialogs = {
  openFiles: async (dialog) => ask(dialog),
  chooseFolder: async (dialog) => ask(dialog)[0],
  chooseSavePath: async (dialog) => ask(dialog)[0],
  askConsent: async (dialog) => ask(dialog).length > 0,
  showError: async (title, message) => void ask({ title, message }),
};
Object.assign(platform, { dialogs });
followClock(platform, process.env.ORV_CLOCK);

platform.app.addSwitch('headless');
platform.app.addSwitch('screen-info', '{1600x1000 isInternal=true}{1920x1080 label=Projector}');
platform.app.addSwitch('remote-debugging-port', '0');

// Remembers where the browser's profile is. On a full disk it is not in the data folder.
let profile = '';
const { setSessionDataFolder } = platform.app;
platform.app.setSessionDataFolder = (folder) => {
  profile = folder;
  setSessionDataFolder(folder);
};

// Tells the test when it can connect. If it connected before the first page has loaded, the window could lose that page.
const { openWindow } = platform;
platform.openWindow = (options) => {
  const window = openWindow(options);
  const { load } = window;
  window.load = async (address) => {
    await load(address);
    tell({ profile });
  };
  return window;
};

await import('../main');
