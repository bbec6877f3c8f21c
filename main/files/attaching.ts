import type { Attachment } from '#shared/files/replies';
import { requireBlobs, requireDb } from '../state';
import { betweenCalls } from '../steps';
import { attachInSteps, type Filing } from './filing';
import { mimeForName } from './mime';

/** Files a document in steps, so that the window's calls are answered in between. */
export async function attachBetweenCalls(
  bytes: Uint8Array,
  { name, mime }: { name: string; mime?: string },
  filing: Filing,
): Promise<Attachment> {
  const file = { name, mime: mime || mimeForName(name) };
  // The result is undefined only for work that is interrupted, and nothing interrupts this.
  return (await betweenCalls(attachInSteps(requireDb(), requireBlobs(), bytes, file, filing))) as Attachment;
}
