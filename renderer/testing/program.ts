import { RENDERER_CHANNELS } from '#shared/ipc/allowlist';
import type { Db } from '../../main/db/sql';
import { registerIpc } from '../../main/features';
import { answerCall } from '../../main/ipc/door';
import { state } from '../../main/state';
import type { Platform } from '../../platform/types';
import type { Answers } from './page';

let registered = false;

/**
 * For `openPage` and `openScreen`: answers from the real handlers on a real store, through the real door. A test puts
 * an answer of its own in the place of one that opens a dialog.
 */
export function answersFrom(db: Db): Answers {
  if (!registered) registerIpc();
  registered = true;
  state.db = db;
  state.status = 'ready';
  const platform = { app: { version: '1.0.0' }, secureStorage: { isKeyReadable: () => false } };
  state.platform = { ...platform, ...state.platform } as unknown as Platform;

  return Object.fromEntries(
    RENDERER_CHANNELS.map((channel) => [
      channel,
      async (payload: unknown) => {
        const reply = await answerCall({ from: 'main', channel, payload });
        if (!reply.ok) throw new Error(reply.error);
        return reply.data;
      },
    ]),
  );
}

/** Holds back what a channel does and answers, until the test lets it go. */
export function late(answers: Answers, channel: string) {
  const answer = answers[channel];
  const waiting: (() => void)[] = [];
  answers[channel] = async (payload) => {
    await new Promise<void>((go) => waiting.push(go));
    return answer?.(payload);
  };
  return {
    /** How many are on their way. */
    count: () => waiting.length,
    letGo: () => {
      for (const go of waiting.splice(0)) go();
    },
  };
}
