import { type ReactNode, useEffect, useRef } from 'react';
import { FocusInside } from './focus-inside';

/**
 * Covers the whole window with one thing, such as a name that was drawn. Escape closes it. The key is
 * heard before anything else on the page hears it, or the privacy cover would come up as well.
 */
export function Overlay({
  label,
  className = '',
  onClose,
  children,
}: {
  label: string;
  className?: string;
  onClose: () => void;
  children: ReactNode;
}) {
  const close = useRef(onClose);
  close.current = onClose;

  useEffect(() => {
    const onEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      close.current();
    };
    window.addEventListener('keydown', onEscape, true);
    return () => window.removeEventListener('keydown', onEscape, true);
  }, []);

  return (
    <FocusInside
      takesFocus
      className={`overlay ${className}`}
      role="dialog"
      aria-modal="true"
      aria-label={label}
    >
      {children}
    </FocusInside>
  );
}
