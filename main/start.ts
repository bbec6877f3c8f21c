import { IPC_EVENTS } from '#shared/ipc/channels';

import { backUpDaily } from './backup';
import { registerIpc } from './features';
import { answerCall } from './ipc/door';
import { presentationController } from './live/wall';
import { watchForPrintsAhead } from './print';
import { ConcealController } from './privacy/conceal';
import { applyCspHeaders, hardenSession } from './security/session';
import { savedCoverSettings } from './shell/cover-settings';
import { unlock } from './shell/unlock';
import { requirePlatform, state } from './state';
import { createMainWindow, loadShell, navigationPolicy } from './windows';

/** From a browser that is up to a window that shows the program, or says why it cannot. */
export async function start({ located }: { located: boolean }): Promise<void> {
  const platform = requirePlatform();
  hardenSession(platform.session, navigationPolicy());
  applyCspHeaders(platform.session);

  if (located) unlock();
  state.conceal = makeCover();
  state.conceal.start();
  registerIpc();
  platform.answerCalls(answerCall);
  await loadShell(createMainWindow());
  backUpDaily(platform.power);
  watchForPrintsAhead();
}

/** The projector is never covered: a lesson on the wall goes on while the teacher's own screen is hidden. */
function makeCover(): ConcealController {
  const platform = requirePlatform();
  return new ConcealController(
    {
      getIdleSeconds: () => platform.power.idleSeconds(),
      broadcast: (concealed) => {
        const covered = platform.windows().filter((window) => !presentationController().ownsWindow(window));
        for (const window of covered) window.send(IPC_EVENTS.concealChanged, { concealed });
      },
      onSystemEvent: (event, listener) => platform.power.on(event, listener),
      setInterval,
      clearInterval,
    },
    savedCoverSettings(state.db),
  );
}
