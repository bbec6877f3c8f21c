import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { platform } from '../platform';
import { followClock } from './clock';

/** Runs the program for `npm run dev`, with the clock of its sample. Any message from `scripts/dev.mjs` reloads the page. */
followClock(platform, process.env.ORV_CLOCK);
await import('../main');

const page = pathToFileURL(join(platform.app.folder, 'dist', 'pages', 'index.html')).href;
process.on('message', () => {
  for (const window of platform.windows()) if (window.kind === 'main') window.load(page).catch(console.error);
});
process.channel?.unref();
