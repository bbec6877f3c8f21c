import { useEffect, useState } from 'react';
import { ASKED_AGAIN } from '../common/frame';

/** The child whose profile stands in the place of a screen, until it is closed or she asks the sidebar for the screen itself. */
export function useOpened() {
  const [opened, open] = useState<string | null>(null);
  // Out of sight it is not heard: what she left half typed on another screen stands as it was.
  useEffect(() => {
    const close = () => open(null);
    addEventListener(ASKED_AGAIN, close);
    return () => removeEventListener(ASKED_AGAIN, close);
  }, []);
  // An answer can come when she has opened something else.
  return { opened, open, close: () => open((now) => (now === opened ? null : now)) };
}
