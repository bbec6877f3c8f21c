/* biome-ignore-all lint/style/noRestrictedImports: runs in Node, for the tests. */
import type { BrowserContextOptions } from 'playwright-core';
import { onTestFinished } from 'vitest';
import type { Db } from '../../main/db/sql';
import { answerCall, registerIpc } from '../../main/ipc/door';
import { state } from '../../main/state';
import type { Platform } from '../../platform/types';
import { RENDERER_CHANNELS } from '../../shared/ipc/allowlist';
import { type Answers, type OpenPage, openPage } from './page';

let registered = false;

/**
 * The main window on a real store: every call goes through the real door to the real handlers. Put an answer of the
 * test's own into `answers` to stand in for one channel, such as one that opens a dialog.
 */
export async function openProgram(db: Db, options?: BrowserContextOptions): Promise<OpenPage> {
  if (!registered) registerIpc();
  registered = true;
  state.db = db;
  state.status = 'ready';
  state.platform ??= { app: { version: '1.0.0' } } as Platform;

  const answers: Answers = {};
  for (const channel of RENDERER_CHANNELS) {
    answers[channel] = async (payload) => {
      const reply = await answerCall({ from: 'main', channel, payload });
      if (!reply.ok) throw new Error(reply.error);
      return reply.data;
    };
  }
  const opened = await openPage('index', answers, options);
  onTestFinished(() => opened.page.context().close());
  return opened;
}
