import { useRef, useState } from 'react';

/**
 * Runs one thing at a time, whichever button or key asks for it. A button that is drawn as busy comes a moment too late
 * for a second press, and what was logged twice stays twice. An operation that gives true was the last one.
 */
export function useOnce() {
  const taken = useRef(false);
  const [running, setRunning] = useState<boolean>();
  const once = async (operation: () => Promise<boolean>): Promise<void> => {
    if (taken.current) return;
    taken.current = true;
    setRunning(true);
    try {
      taken.current = await operation();
    } catch (failure) {
      taken.current = false;
      throw failure;
    } finally {
      setRunning(false);
    }
  };
  return { once, running: running === true, isSent: running !== undefined };
}
