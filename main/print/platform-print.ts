import type { PrintOptions, Window } from '../../platform/types';

/** The only door to a printer. */

const printWindows = new WeakSet<object>();

/** Every other window is turned away, so that no screen and no test ever reaches a printer by accident. */
export function markRealPrintWindow<W extends object>(window: W): W {
  printWindows.add(window);
  return window;
}

/** What happened is told to `answered` and nowhere else: that this returns says nothing about paper. */
export function dispatchPlatformPrint(
  window: Pick<Window, 'print'>,
  options: PrintOptions,
  answered: (success: boolean, failureReason?: string) => void,
  { beforeDispatch }: { beforeDispatch?: () => void } = {},
): void {
  if (!printWindows.has(window)) throw new Error('Only a document’s own window can be printed.');
  beforeDispatch?.();
  void window.print(options).then(({ success, failureReason }) => answered(success, failureReason));
}
