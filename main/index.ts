import './bootstrap';
import { platform } from '../platform';
import { installPlatformKillSwitch } from './security/killswitch';
import { hardenSession, PRE_READY_SWITCHES } from './security/session';
import { resolvePaths } from './shell/data-root';
import { state } from './state';
import { appEntryMarker, navigationPolicy, showMainWindow } from './windows';

// The order matters. The network is closed before anything can open a window, and the browser's profile can only be moved
// before the browser starts.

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
    // Loads the rest of the program while the browser starts, which takes longer.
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
      // If no window can be opened, the error dialog may fail too.
      await dialogs.showError('Orvane could not start', reason).catch(() => undefined);
      app.quit(1);
    });
} else {
  app.exit(0);
}
