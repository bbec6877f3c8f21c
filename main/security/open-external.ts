import { type ContentClass, openDecision } from '#shared/files/active-content';
import { Refusal } from '#shared/refusal';
import type { Viewer } from '../../platform/types';
import { isInside } from './inside';

interface OpenRequest {
  /** Where the decrypted copy lies. */
  path: string;
  /** The name the teacher filed it under: it decides what the file may do. */
  originalName: string;
  /** Where decrypted copies may lie. */
  viewingFolders: readonly string[];
  /** The teacher has accepted the warning about a file of this kind. */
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
 * The only way a file reaches another program. Both tests are made here again, whatever the caller found:
 * what a file does once it is open happens out of our sight.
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
