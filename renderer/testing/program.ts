import { RENDERER_CHANNELS } from '#shared/ipc/allowlist';
import type { Db } from '../../main/db/sql';
import { registerIpc } from '../../main/features';
import { answerCall } from '../../main/ipc/door';
import { state } from '../../main/state';
import type { Platform } from '../../platform/types';
import type { Answers } from './page';

let registered = false;

/**
 * Returns answers for `openPage` and `openScreen`. They come from the real handlers with this database, through
 * `answerCall`. Where a channel opens a dialog, the test has to give its own answer.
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

/** Holds back all calls of a channel until the test calls `letGo`. */
export function late(answers: Answers, channel: string) {
  const answer = answers[channel];
  const waiting: (() => void)[] = [];
  answers[channel] = async (payload) => {
    await new Promise<void>((go) => waiting.push(go));
    return answer?.(payload);
  };
  return {
    /** Returns how many calls are held back. */
    count: () => waiting.length,
    letGo: () => {
      for (const go of waiting.splice(0)) go();
    },
  };
}
