import type { ReactNode } from 'react';
import { ignoreEnter } from '../common/checked-form';

interface CaptureProps {
  className?: string;
  /** What Ctrl+B does here, in place of opening the next panel. */
  onLogBehavior?: (() => void) | undefined;
  children: ReactNode;
}

/** Around a panel for the middle of a lesson, worked without the mouse. */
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
