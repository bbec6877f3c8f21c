import { useCallback, useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';
import { useToday } from '../common/minute';

const CHANNEL = { forms: IPC.formsOverdueCount, admin: IPC.todoOverdueCount } as const;

/** For what the sidebar tells: a screen that was pressed asks first for what it shows itself. */
export function afterTheScreen(waits: boolean, read: () => void): (() => void) | undefined {
  if (!waits) {
    read();
    return undefined;
  }
  const turn = setTimeout(read, 200);
  return () => clearTimeout(turn);
}

/**
 * What is overdue in Forms or in Admin, counted when the year or the day changes and at every switch of screen.
 * A count that cannot be read keeps its last number; without a year there is nothing to count.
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
      // The last number stays.
    }
  }, [screen, yearId, today]);

  useEffect(() => afterTheScreen(visit > 0, countAgain), [countAgain, visit]);

  return [count, countAgain] as const;
}
