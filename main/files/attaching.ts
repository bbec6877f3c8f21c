import type { Attachment } from '#shared/files/replies';
import { requireBlobs, requireDb } from '../state';
import { betweenCalls } from '../steps';
import { attachInSteps, type Filing } from './filing';
import { mimeForName } from './mime';

/** Files a document of hers between the window's calls. */
export async function attachBetweenCalls(
  bytes: Uint8Array,
  { name, mime }: { name: string; mime?: string },
  filing: Filing,
): Promise<Attachment> {
  const file = { name, mime: mime || mimeForName(name) };
  // Nobody breaks it off.
  return (await betweenCalls(attachInSteps(requireDb(), requireBlobs(), bytes, file, filing))) as Attachment;
}
