import { useEffect, useRef } from 'react';

interface WindowKeys {
  /** Called on Escape. */
  onHide: () => void;
  /** Called on Ctrl+K and Cmd+K. */
  onQuickNote?: () => void;
  /** Called on Ctrl+B and Cmd+B. */
  onLogBehavior?: () => void;
}

/** Handles the keys that work everywhere. Screens and panels get them first, and can keep them from coming here. */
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
