import { useEffect, useRef } from 'react';

/** Stands outside the screen, which goes when another one is chosen. */
export interface LongRun<End> {
  underWay: Promise<End> | null;
}

/**
 * For what takes its time, such as thirty documents: she may be on another screen by its end. `onReturn` is called when
 * she comes back before she has seen it. The function it gives follows a run that begins here.
 */
export function useLongRun<End>(
  kept: LongRun<End>,
  onReturn: (end: Promise<End>) => void,
): (run: Promise<End>) => Promise<End> {
  const isHere = useRef(true);
  const follow = async (run: Promise<End>) => {
    kept.underWay = run;
    try {
      return await run;
    } finally {
      if (isHere.current) kept.underWay = null;
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only for whoever comes back to the screen.
  useEffect(() => {
    isHere.current = true;
    if (kept.underWay) onReturn(follow(kept.underWay));
    return () => {
      isHere.current = false;
    };
  }, []);
  return follow;
}
