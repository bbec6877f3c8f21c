import { beforeEach, describe, expect, it, vi } from 'vitest';
import { Refusal } from '#shared/refusal';
import type { WindowKind } from '../../platform/types';
import { answerCall, handle } from './door';

const log = vi.spyOn(console, 'error').mockImplementation(() => {});
const logged = () => log.mock.calls.flat().join('\n');
beforeEach(() => void log.mockClear());

const call = (channel: string, payload?: unknown, from: WindowKind = 'main') =>
  answerCall({ channel, payload, from });

const removeStudent = vi.fn<() => unknown>();
handle('student:void', () => removeStudent() as never);
handle('grade:copy-assignment', () => removeStudent() as never);
const valid = { studentId: 'a', reason: 'moved away' };

class RosterError extends Refusal {}
/** An error like those of the database driver. */
const storageError = (message: string, code: string) => Object.assign(new Error(message), { code });
/** An error like those of the file system. */
const fileError = (message: string, code: string) => Object.assign(new Error(message), { code, path: '' });

async function sentenceAfter(error: unknown): Promise<string> {
  removeStudent.mockImplementationOnce(() => {
    throw error;
  });
  const reply = await call('student:void', valid);
  return reply.ok ? 'no failure' : reply.error;
}

describe('the door', () => {
  it('answers with what the handler gives, now or later, and with no data for nothing', async () => {
    removeStudent.mockReturnValueOnce(Promise.resolve({ left: 1 }));
    expect(await call('student:void', valid)).toEqual({ ok: true, data: { left: 1 } });
    expect(await call('student:void', valid)).toEqual({ ok: true });
  });

  it.each<[string, unknown, WindowKind, string]>([
    ['student:void', { ...valid, sort: 1 }, 'main', 'IPC student:void: unexpected field(s): sort'],
    ['student:void', valid, 'projector', 'blocked IPC channel: student:void'],
    ['grade:copy-assignment', {}, 'main', 'blocked IPC channel: grade:copy-assignment'],
    ['constructor', {}, 'main', 'blocked IPC channel: constructor'],
    ['app:status', undefined, 'main', 'app:status has no handler'],
  ])('does not run a handler for %s %j from the %s window', async (channel, payload, from, error) => {
    removeStudent.mockClear();
    expect(await call(channel, payload, from)).toEqual({ ok: false, error });
    expect(removeStudent).not.toHaveBeenCalled();
  });

  it.each([
    [new RosterError('Ana would lose a slot.'), 'RosterError'],
    [new Error('Orvane is not unlocked yet.'), 'Orvane is not unlocked yet.'],
  ])('shows “%s” as it is, and logs no name of a child', async (error, inTheLog) => {
    expect(await sentenceAfter(error)).toBe(error.message);
    expect(logged()).toBe(`[ipc] student:void failed: ${inTheLog}`);
  });

  it('says in plain words what a disk refused', async () => {
    const error = fileError("EACCES: permission denied, open '/home/t/Ana.pdf'", 'EACCES');
    expect(await sentenceAfter(error)).toBe('This computer does not let Orvane use that place.');
    expect(logged()).toBe('[ipc] student:void failed: EACCES');
  });

  it.each([
    new Error('CHECK constraint failed: start_date < end_date'),
    storageError('near "FORM": syntax error', 'SQLITE_ERROR'),
    new RosterError('The import stopped: database is locked'),
  ])('keeps “%s” in the log', async (error) => {
    expect(await sentenceAfter(error)).toMatch(/^Orvane could not save that/);
    expect(logged()).toContain(`withheld from the screen: ${error.message}`);
  });

  it.each([
    storageError('database or disk is full', 'SQLITE_FULL'),
    fileError('ENOSPC: no space left on device, write', 'ENOSPC'),
  ])('asks for room when there is none: %s', async (error) => {
    expect(await sentenceAfter(error)).toBe(
      'There is no room left on the disk. Nothing was changed: free some space there, then try again.',
    );
  });

  it('sends nobody to a backup when a rule of the tables refused a write', async () => {
    const error = storageError('FOREIGN KEY constraint failed', 'SQLITE_CONSTRAINT_FOREIGNKEY');
    expect(await sentenceAfter(error)).toMatch(
      /^That does not go with what is on file, so nothing was changed/,
    );
    expect(logged()).toContain(`withheld from the screen: ${error.message}`);
  });

  it.each([
    ['A closed year cannot change.', 'SQLITE_CONSTRAINT_TRIGGER'],
    ['There are no such tables in the room.', ''],
  ])('shows “%s”, which is written for the teacher', async (message, code) => {
    expect(await sentenceAfter(storageError(message, code))).toBe(message);
  });
});
