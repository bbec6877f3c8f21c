import './shell.css';
import { useLayoutEffect } from 'react';
import { FocusTrap } from '../common/focus-trap';
import { holdKeys } from './cover-keys';

/** Hides what is on screen from a passing glance. It does not lock anything, and says so. */
export function ConcealCover({ covers, onReveal }: { covers: 'class-data' | 'setup'; onReveal: () => void }) {
  useLayoutEffect(() => {
    holdKeys(true);
    return () => holdKeys(false);
  }, []);
  return (
    <FocusTrap
      takesFocus
      className="cover"
      role="dialog"
      aria-modal="true"
      aria-label="Screen hidden"
      // A click anywhere leaves the focus on the button, so that Enter still shows the screen.
      onMouseDown={(event) => event.preventDefault()}
    >
      <h1>Screen hidden</h1>
      <p>
        {covers === 'class-data'
          ? 'Orvane is covering the screen. Your class data is still open behind this cover — this hides it from view, it does not lock it.'
          : 'Orvane is covering the screen. Nothing has been set up on this computer yet, so there is no class data behind this cover — only the form you were filling in.'}
      </p>
      <button type="button" className="btn main" onClick={onReveal}>
        Show my screen
      </button>
    </FocusTrap>
  );
}
