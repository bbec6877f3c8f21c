import { randomUUID } from 'node:crypto';
import { closeSync, openSync, unlinkSync, writeFileSync } from 'node:fs';
import type { Session } from '../browser/pipe';
import { RECEIVER } from './frame';

const FILE_INPUT = `Object.assign(document.createElement('input'), { type: 'file', multiple: true })`;
const TAKE_BYTES = `function () { return globalThis[Symbol.for(${JSON.stringify(RECEIVER)})].takeBytes(this); }`;

/**
 * Passes bytes to a page as files, which is twenty times as fast as through the pipe. The bytes may be a decrypted
 * attachment, so the files are in memory and have no name: they disappear when this process ends, even if it crashes.
 */
export async function handOverBytes(
  page: Session,
  executionContextId: number,
  parts: Uint8Array[],
): Promise<void> {
  const files: number[] = [];
  try {
    for (const part of parts) {
      const file = openNameless();
      files.push(file);
      writeFileSync(file, part);
    }
    const { result } = await page.send('Runtime.evaluate', {
      expression: FILE_INPUT,
      contextId: executionContextId,
    });
    const { objectId } = result;
    await page.send('DOM.setFileInputFiles', {
      files: files.map((file) => `/proc/${process.pid}/fd/${file}`),
      objectId,
    });
    await page.send('Runtime.callFunctionOn', {
      functionDeclaration: TAKE_BYTES,
      objectId,
      awaitPromise: true,
    });
  } finally {
    for (const file of files) closeSync(file);
  }
}

function openNameless(): number {
  const path = `/dev/shm/orvane-${randomUUID()}`;
  const file = openSync(path, 'wx+', 0o600);
  unlinkSync(path);
  return file;
}
