import { RENDERER_CHANNELS } from '#shared/ipc/allowlist';
import type { Channel } from '#shared/ipc/channels';
import type { IpcReply, Payload, Reply } from '#shared/ipc/contract';
import { validateIpc } from '#shared/ipc/validate';
import { Refusal } from '#shared/refusal';
import type { PageCall, WindowKind } from '../../platform/types';
import { diskFault, isDiskFull } from '../disk-faults';

/** Answers all calls from pages. A page always gets a reply object, even if the handler throws. */

const PAGES_THAT_CALL: readonly WindowKind[] = ['main', 'print'];
const allowed: ReadonlySet<string> = new Set(RENDERER_CHANNELS);

const handlers = new Map<string, (payload: unknown) => unknown>();

export function handle<C extends Channel>(
  channel: C,
  handler: (payload: Payload<C>) => Reply<C> | Promise<Reply<C>>,
): void {
  if (handlers.has(channel)) throw new Error(`${channel} has a handler already`);
  handlers.set(channel, handler as (payload: unknown) => unknown);
}

export async function answerCall({
  from,
  channel,
  payload,
}: Pick<PageCall, 'from' | 'channel' | 'payload'>): Promise<IpcReply> {
  try {
    // The bridge checks the same list. But it runs in the page, and an attacker can take over a page.
    if (!PAGES_THAT_CALL.includes(from) || !allowed.has(channel))
      throw new Error(`blocked IPC channel: ${channel}`);
    validateIpc(channel, payload);
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`${channel} has no handler`);
    const data = await handler(payload);
    return data === undefined ? { ok: true } : { ok: true, data };
  } catch (error) {
    // If part of the work was done anyway, the handler has to say so in an error of its own.
    const advice = isDiskFull(error) ? ' Nothing was changed: free some space there, then try again.' : '';
    return { ok: false, error: teacherFacingError(channel, error) + advice };
  }
}

const STORAGE_TEXT =
  /\b(constraint failed|SQLITE_[A-Z_]+|no such (table|column|index)|syntax error near|datatype mismatch|database (is locked|disk image))\b/i;

const STORAGE_FAILED =
  'Orvane could not save that, and the reason it gave is not something this screen can explain. Nothing was changed. If it keeps happening, note what you were doing and restore from a backup if anything looks wrong.';

/** For data that a rule of the database has refused. The stored data is fine, so the message does not mention backups. */
const AGAINST_A_RULE =
  'That does not go with what is on file, so nothing was changed. Something it belongs to may have been removed, or its name may be taken already.';

/** Returns the sentence for the screen. Technical messages only go to the log. */
export function teacherFacingError(channel: string, error: unknown): string {
  console.error(`[ipc] ${channel} failed: ${forTheLog(error)}`);
  // A full disk has a sentence of its own, even if the database reports it. `STORAGE_FAILED` would suggest restoring a
  // backup, which nobody needs then.
  if (isDiskFull(error) || !isStorageText(error)) return diskFault(error) ?? messageOf(error);
  console.error(`[ipc] ${channel} raised storage text, withheld from the screen: ${messageOf(error)}`);
  return codeOf(error).startsWith('SQLITE_CONSTRAINT') ? AGAINST_A_RULE : STORAGE_FAILED;
}

const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? String(error.code) : '');

function isStorageText(error: unknown): boolean {
  const code = codeOf(error);
  // The messages of our own triggers are written for the teacher.
  const fromEngine = code.startsWith('SQLITE_') && code !== 'SQLITE_CONSTRAINT_TRIGGER';
  return fromEngine || STORAGE_TEXT.test(messageOf(error));
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/**
 * Describes an error for the log without naming a child. The log may end up unencrypted in a system journal, and a refusal
 * or a file name can contain a child's name.
 */
export function forTheLog(error: unknown): string {
  if (error instanceof Refusal) return error.name;
  const isAboutFile = error instanceof Error && 'code' in error && 'path' in error;
  return isAboutFile ? String(error.code) : messageOf(error);
}
