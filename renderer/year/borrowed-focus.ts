import { useEffect, useRef } from 'react';

/**
 * For what opens in the place of something else: the control of this id gets the focus once it is there,
 * and whatever had it before gets it back in the end.
 */
export function useBorrowedFocus(id: string | undefined): void {
  const before = useRef<Element | null>(null);
  const taken = useRef(false);
  before.current ??= document.activeElement;

  useEffect(() => {
    if (!id || taken.current) return;
    taken.current = true;
    document.getElementById(id)?.focus();
  }, [id]);

  useEffect(() => {
    const cameFrom = before.current;
    return () => {
      if (taken.current && document.activeElement === document.body && cameFrom instanceof HTMLElement)
        cameFrom.focus();
    };
  }, []);
}
