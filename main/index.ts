import './bootstrap';
import { platform } from '../platform';
import { installPlatformKillSwitch } from './security/killswitch';
import { hardenSession, PRE_READY_SWITCHES } from './security/session';
import { resolvePaths } from './shell/data-root';
import { state } from './state';
import { appEntryMarker, navigationPolicy, showMainWindow } from './windows';

// The order matters: what closes the network comes before anything that could open a window, and the
// profile can only be moved before the browser starts.

const { app, dialogs, session } = platform;
state.platform = platform;

for (const { name, value } of PRE_READY_SWITCHES) app.addSwitch(name, value);
const policy = navigationPolicy();
if (policy.devServerOrigin)
  app.addSwitch('host-resolver-rules', `EXCLUDE ${new URL(policy.devServerOrigin).hostname}`);
installPlatformKillSwitch(platform);
hardenSession(session, policy);

const located = resolvePaths(app);

if (app.claimSingleInstance()) {
  app.onSecondInstance(() => {
    showMainWindow().catch((error: unknown) => console.error('[startup] no window came back:', error));
  });
  app.onWindowAllClosed(() => app.quit());
  app
    .whenReady()
    // The browser needs longer to start than all the rest of the program to load.
    .then(() => {
      process.setSourceMapsEnabled(true);
      return Promise.all([import('./start'), import('./shut-down')]);
    })
    .then(([{ start }, { shutDown }]) => {
      app.onBeforeQuit(shutDown);
      return start({ located });
    })
    .catch(async (error: unknown) => {
      console.error('[startup] fatal:', error);
      console.error(`[startup] ${appEntryMarker()}`);
      const reason = error instanceof Error ? error.message : String(error);
      // Where no window opens, no error box does either.
      await dialogs.showError('Orvane could not start', reason).catch(() => undefined);
      app.quit(1);
    });
} else {
  app.exit(0);
}
