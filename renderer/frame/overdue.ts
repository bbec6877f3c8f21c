import { useCallback, useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useToday } from '../common/minute';

const CHANNEL = { forms: IPC.formsOverdueCount, admin: IPC.todoOverdueCount } as const;

/** Reads data for the sidebar. If `waits`, lets the new screen make its own calls first. */
export function afterTheScreen(waits: boolean, read: () => void): (() => void) | undefined {
  if (!waits) {
    read();
    return undefined;
  }
  const turn = setTimeout(read, 200);
  return () => clearTimeout(turn);
}

/**
 * Returns how much is overdue in Forms or Admin, and a function that counts again. Also counts again whenever the year, the
 * day or the screen changes. If a count fails, the last number stays. Without a year, the number is 0.
 */
export function useOverdueCount(screen: keyof typeof CHANNEL, yearId: string | null, visit: number) {
  const [count, setCount] = useState(0);
  const today = useToday();
  const yearNow = useRef(yearId);
  yearNow.current = yearId;

  const countAgain = useCallback(async () => {
    if (yearId === null) {
      setCount(0);
      return;
    }
    try {
      const reply = await invokeMain(CHANNEL[screen], { yearId, asOf: today });
      if (yearNow.current === yearId) setCount((reply as { count: number }).count);
    } catch {
      // Keeps the last number.
    }
  }, [screen, yearId, today]);

  useEffect(() => afterTheScreen(visit > 0, countAgain), [countAgain, visit]);

  return [count, countAgain] as const;
}
