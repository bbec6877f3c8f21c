import { useEffect, useRef } from 'react';

/**
 * Closing the window asks what Escape would ask. `ask` says whether there was anything to ask: typed work, and no such
 * question open already, so that whoever closes the window twice has answered.
 */
export function useAskBeforeClosing(ask: () => boolean) {
  const latest = useRef(ask);
  const closing = useRef(false);
  useEffect(() => {
    latest.current = ask;
  });
  useEffect(() => {
    const onClosing = (event: Event) => {
      if (!latest.current()) return;
      closing.current = true;
      event.preventDefault();
    };
    window.addEventListener('beforeunload', onClosing);
    return () => window.removeEventListener('beforeunload', onClosing);
  }, []);
  return {
    stay() {
      closing.current = false;
    },
    /** Once the work has been left: the window goes on to close if that is what was wanted. */
    goOn() {
      if (closing.current) window.close();
    },
  };
}
