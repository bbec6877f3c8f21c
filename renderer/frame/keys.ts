import { useEffect, useRef } from 'react';

interface WindowKeys {
  /** Escape. */
  onHide: () => void;
  /** Ctrl or Cmd with K. */
  onQuickNote?: () => void;
  /** Ctrl or Cmd with B. */
  onLogBehavior?: () => void;
}

/** The keys that work everywhere. Screens and panels are asked first, and keep what they use. */
export function useWindowKeys(keys: WindowKeys): void {
  const now = useRef(keys);
  now.current = keys;

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { onHide, onQuickNote, onLogBehavior } = now.current;
      if (event.key === 'Escape') {
        onHide();
        return;
      }
      if (!event.ctrlKey && !event.metaKey) return;
      const act = { k: onQuickNote, b: onLogBehavior }[event.key.toLowerCase()];
      if (!act) return;
      event.preventDefault();
      act();
    };
    window.addEventListener('keydown', onKey);
    return () => window.removeEventListener('keydown', onKey);
  }, []);
}
