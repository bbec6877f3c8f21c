import type { Viewer } from '../types';
import { run } from './run';

/** On some desktops `xdg-open` runs until the viewer is closed. After this time the file counts as opened. */
const OPEN_BY_THEN_MS = 4000;

export const viewer: Viewer = {
  async openPath(path) {
    const opened = run('xdg-open', [path]).then(({ code }) => {
      if (code === 0) return '';
      if (code === null) return 'This computer has no way to open files in their own program.';
      return 'No program on this computer opens this kind of file.';
    });
    const patience = new Promise<string>((resolve) => setTimeout(resolve, OPEN_BY_THEN_MS, '').unref());
    return Promise.race([opened, patience]);
  },
  openAddress() {
    throw new Error('Orvane opens no addresses outside itself.');
  },
};
