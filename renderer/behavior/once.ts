import { useRef, useState } from 'react';

/**
 * Runs one operation at a time, and ignores other calls meanwhile, whichever button or key they come from. A busy button is
 * disabled too late to stop a quick second press, and an entry that is logged twice stays on record twice. After an
 * operation that resolves to true, no other one runs.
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
