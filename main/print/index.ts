import { askWhereToSave } from '../documents/save-location';
import { state } from '../state';
import { createHiddenPrintWindow, navigationPolicy, rendererDir } from '../windows';
import { registry } from './catalogue';
import { PrintEngine } from './engine';
import { markRealPrintWindow } from './platform-print';

/** What draws and delivers documents. It keeps nothing between two of them, so it is made when one is wanted. */
export function requirePrintEngine(): PrintEngine {
  if (!state.platform) throw new Error('The print engine is not ready.');
  return new PrintEngine({
    registry,
    createHiddenWindow: () => markRealPrintWindow(createHiddenPrintWindow()),
    rendererDir: rendererDir(),
    navigationPolicy: navigationPolicy(),
    classifierDeps: state.classifier,
  });
}

/** The first paper waits for a browser of its own to start; that can happen while the teacher looks for a folder. */
export async function choosePlaceToSave(templateId: string): Promise<string | undefined> {
  const early = createHiddenPrintWindow();
  try {
    return await askWhereToSave(templateId);
  } finally {
    early.destroy();
  }
}
