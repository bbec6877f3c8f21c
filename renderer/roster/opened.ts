import { useState } from 'react';
import { useFrame } from '../common/frame';

/** What stands in the place of a screen, until it is closed or she asks the sidebar for the screen itself. */
export function useOpened<T>() {
  const { askedAgain } = useFrame();
  const [last, setLast] = useState<{ what: T; askedAgain: number } | null>(null);
  const opened = last?.askedAgain === askedAgain ? last.what : null;
  return {
    opened,
    open: (what: T) => setLast({ what, askedAgain }),
    // An answer can come when she has opened something else.
    close: () => setLast((now) => (now === last ? null : now)),
  };
}
