import type { Attachment } from '#shared/files/replies';
import { requireBlobs, requireDb } from '../state';
import { betweenCalls } from '../steps';
import { attachInSteps, type Filing } from './filing';
import { mimeForName } from './mime';

/** What she has chosen and is not filed yet. */
const underWay = new Set<Promise<unknown>>();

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

/** Has `finishAttaching` wait for this work. */
export function untilFiled<T>(work: Promise<T>): Promise<T> {
  const done = () => underWay.delete(work);
  underWay.add(work);
  work.then(done, done);
  return work;
}

/** Before the program ends, and before other data takes the place of this. */
export async function finishAttaching(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}
