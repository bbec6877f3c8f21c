import { useEffect } from 'react';
import { focusHeading, isFocusReturning, startTabbingFrom } from '../common/focus';

/**
 * Keeps the focus from falling back to the page, where the next Tab would start from the top. Code that removes the focused
 * control usually moves the focus itself (`useBorrowedFocus`, `focusNear`). This is for all other cases.
 */
export function useFocusNet(): void {
  useEffect(() => {
    /** The control that had the focus last, followed by its ancestors. */
    let path: HTMLElement[] = [];
    const remember = ({ target }: FocusEvent) => {
      const control = target as HTMLElement;
      // The program's own dialogs do not count. When one closes, the control that opened it is still there.
      if (control.matches('.own-dialog')) return;
      path = [];
      for (let at: HTMLElement | null = control; at; at = at.parentElement) path.push(at);
    };
    const hasFallen = () =>
      document.activeElement === document.body && path[0]?.isConnected === false && !isFocusReturning();
    const goOnNearby = () => {
      if (!hasFallen()) return;
      const left = path.find((each) => each.isConnected);
      // Does not focus a button nearby: the teacher may still hold down Enter, which would press it.
      const place =
        left?.closest<HTMLElement>('.record, tr') ??
        left?.closest('.card')?.querySelector<HTMLElement>('h2, h3');
      if (place) startTabbingFrom(place);
      else focusHeading();
    };
    const watch = new MutationObserver(() => {
      // Two frames later, all other code has had its chance to move the focus.
      if (hasFallen()) requestAnimationFrame(() => requestAnimationFrame(goOnNearby));
    });
    document.addEventListener('focusin', remember);
    watch.observe(document.body, { childList: true, subtree: true });
    return () => {
      document.removeEventListener('focusin', remember);
      watch.disconnect();
    };
  }, []);
}
