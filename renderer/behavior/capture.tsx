import type { ReactNode } from 'react';
import { holdEnter } from '../common/checked-form';

interface CaptureProps {
  className?: string;
  /** What Ctrl+B does here. */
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
        const key = (event.ctrlKey || event.metaKey) && event.key.toLowerCase();
        if (key !== 'b' && key !== 'k') {
          holdEnter(event);
          return;
        }
        // She is done with what she has sent, also when it was refused meanwhile: the next one opens over it.
        if (event.currentTarget.querySelector('[aria-busy], [data-refused]')) return;
        // Or a second panel would open under this one, and take what is typed next.
        event.preventDefault();
        event.stopPropagation();
        if (key === 'b') onLogBehavior?.();
      }}
    >
      {children}
    </div>
  );
}
