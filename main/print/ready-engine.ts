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
