import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Session } from '../browser/pipe';
import { RECEIVER } from './frame';

const FILE_INPUT = `Object.assign(document.createElement('input'), { type: 'file', multiple: true })`;
const TAKE_BYTES = `function () { return globalThis[Symbol.for(${JSON.stringify(RECEIVER)})].takeBytes(this); }`;

/**
 * Hands bytes to a page as files, which is twenty times as fast as through the pipe. The files are in memory, closed to
 * other accounts, and gone as soon as the page has read them: what they hold may come out of an encrypted attachment.
 */
export async function handOverBytes(
  page: Session,
  executionContextId: number,
  parts: Uint8Array[],
): Promise<void> {
  if (parts.length === 0) return;
  const folder = mkdtempSync('/dev/shm/orvane-');
  try {
    const files = parts.map((part, index) => {
      const path = join(folder, String(index));
      writeFileSync(path, part, { mode: 0o600 });
      return path;
    });
    const { result } = await page.send('Runtime.evaluate', {
      expression: FILE_INPUT,
      contextId: executionContextId,
    });
    const { objectId } = result;
    await page.send('DOM.setFileInputFiles', { files, objectId });
    await page.send('Runtime.callFunctionOn', {
      functionDeclaration: TAKE_BYTES,
      objectId,
      awaitPromise: true,
    });
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
