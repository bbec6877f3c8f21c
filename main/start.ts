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

/** Runs once the browser has started. Opens the data, then the window that shows the program or why it cannot open. */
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

/** The cover never hides the projector: the lesson goes on there while the teacher's own screen is covered. */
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
