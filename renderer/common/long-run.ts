import { useEffect, useRef } from 'react';

/** Create this object outside the component, which is removed when the teacher opens another screen. */
export interface LongRun<End> {
  underWay: Promise<End> | null;
}

/**
 * For a long action, such as making thirty documents: the teacher may be on another screen when it ends. Pass each run to
 * the returned function. If she leaves before a run ends, `onReturn` gets that run when she comes back.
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
