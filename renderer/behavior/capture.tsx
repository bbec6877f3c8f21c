import type { ReactNode } from 'react';
import { ignoreEnter } from '../common/checked-form';

interface CaptureProps {
  className?: string;
  /** Runs on Ctrl+B. If absent, the window handles that key, and may open another panel. */
  onLogBehavior?: (() => void) | undefined;
  children: ReactNode;
}

/** Wraps a panel that the teacher uses in the middle of a lesson, without the mouse. */
export function Capture({ className = '', onLogBehavior, children }: CaptureProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the panel inside it.
    <div
      className={`in-behavior capture ${className}`}
      onKeyDown={(event) => {
        if (!onLogBehavior || !(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'b') {
          ignoreEnter(event);
          return;
        }
        event.preventDefault();
        event.stopPropagation();
        onLogBehavior();
      }}
    >
      {children}
    </div>
  );
}
