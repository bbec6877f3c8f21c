import { useEffect, useState } from 'react';
import { ASKED_AGAIN } from '../common/app-context';

/**
 * Holds the id of the child whose profile is shown in place of a screen. The profile closes with its button, or when the
 * teacher chooses the same screen in the sidebar again.
 */
export function useOpened() {
  const [opened, open] = useState<string | null>(null);
  // While a screen is hidden, React removes this listener. So the profile on that screen stays open: it may have something
  // half typed in it.
  useEffect(() => {
    const close = () => open(null);
    addEventListener(ASKED_AGAIN, close);
    return () => removeEventListener(ASKED_AGAIN, close);
  }, []);
  // A late answer can call this after the teacher has opened another profile. That profile stays open.
  return { opened, open, close: () => open((now) => (now === opened ? null : now)) };
}
