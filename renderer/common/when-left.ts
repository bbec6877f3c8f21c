import { useEffect, useRef } from 'react';

/**
 * Runs when the component goes, or the window, or the place that is being written about: none of them says a word to the
 * box that is being typed in.
 */
export function useWhenLeft(leave: () => unknown, place = '') {
  const latest = useRef(leave);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is typed for a place is kept once that place goes.
  useEffect(() => {
    const left = () => void latest.current();
    window.addEventListener('pagehide', left);
    return () => {
      window.removeEventListener('pagehide', left);
      left();
    };
  }, [place]);
  // Only now: the place that goes is left with what was typed there.
  useEffect(() => {
    latest.current = leave;
  });
}
