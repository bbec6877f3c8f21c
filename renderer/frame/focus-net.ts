import { useEffect } from 'react';
import { focusHeading, goOnFrom, isOnItsWayBack } from '../common/focus';

/**
 * The focus never falls to the page, where the next Tab would start from the top. Whoever takes away the
 * control that has it mostly says where to go on (`useBorrowedFocus`, `focusNear`); this is for the rest.
 */
export function useFocusNet(): void {
  useEffect(() => {
    /** The control that had the focus last, and all that it stood in. */
    let path: HTMLElement[] = [];
    const remember = ({ target }: FocusEvent) => {
      const control = target as HTMLElement;
      // The program's own dialogs stand over the page, and whatever asked for one still has its place there.
      if (control.matches('.own-dialog')) return;
      path = [];
      for (let at: HTMLElement | null = control; at; at = at.parentElement) path.push(at);
    };
    const hasFallen = () =>
      document.activeElement === document.body && path[0]?.isConnected === false && !isOnItsWayBack();
    const goOnNearby = () => {
      if (!hasFallen()) return;
      const left = path.find((each) => each.isConnected);
      // No button beside it, since her finger may still rest on Enter.
      const place =
        left?.closest<HTMLElement>('.record, tr') ??
        left?.closest('.card')?.querySelector<HTMLElement>('h2, h3');
      if (place) goOnFrom(place);
      else focusHeading();
    };
    const watch = new MutationObserver(() => {
      // Two frames later everybody else has had a turn.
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
