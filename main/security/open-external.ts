import { type ContentClass, openDecision } from '#shared/files/active-content';
import { Refusal } from '#shared/refusal';
import type { Viewer } from '../../platform/types';
import { isInside } from './inside';

interface OpenRequest {
  /** The path of the decrypted copy. */
  path: string;
  /** The name under which the teacher stored the file. It decides whether the file may be opened. */
  originalName: string;
  /** The folders that may contain decrypted copies. */
  viewingFolders: readonly string[];
  /** True if the teacher has accepted the warning about this kind of file. */
  confirmed?: boolean;
}

export class ExternalOpenBlocked extends Refusal {
  constructor(
    message: string,
    readonly contentClass: ContentClass,
  ) {
    super(message);
  }
}

/**
 * Opens a file in another program. No other function does that. Checks the folder and the kind of file even if the caller
 * has done so, because nobody controls what a file does once it is open.
 */
export async function openDecryptedFile(
  viewer: Pick<Viewer, 'openPath'>,
  { path, originalName, viewingFolders, confirmed }: OpenRequest,
): Promise<void> {
  if (!viewingFolders.some((folder) => isInside(folder, path))) {
    throw new ExternalOpenBlocked(
      'Orvane only opens files it has just decrypted into its own temporary folder.',
      'active',
    );
  }
  const { allowed, contentClass, refusal, warning } = openDecision(originalName, { confirmed });
  if (!allowed) {
    const sentence = refusal ?? warning ?? 'That file cannot be opened from the app.';
    throw new ExternalOpenBlocked(sentence, contentClass);
  }
  const failure = await viewer.openPath(path);
  if (failure) {
    throw new ExternalOpenBlocked(`Your computer could not open that file: ${failure}`, contentClass);
  }
}
