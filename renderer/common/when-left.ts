import { useEffect, useRef } from 'react';

/**
 * Calls `leave` when the component is removed or hidden, the window closes, or `place` changes, such as the child that a
 * text is about. The text field itself gets no event for any of these.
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
  // Not during rendering: when `place` changes, the cleanup above still needs the `leave` of the old place.
  useEffect(() => {
    latest.current = leave;
  });
}
