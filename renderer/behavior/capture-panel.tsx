import type { ComponentProps, KeyboardEvent } from 'react';
import { Panel } from '../common/panel';

interface CapturePanelProps extends ComponentProps<typeof Panel> {
  className?: string;
  /** Keys of its own, asked first. */
  onKey?: (event: KeyboardEvent) => void;
}

/** A panel for the middle of a lesson, worked without the mouse. */
export function CapturePanel({ className = '', onKey, ...panel }: CapturePanelProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the panel inside it.
    <div
      className={`in-behavior capture ${className}`}
      onKeyDown={(event) => {
        onKey?.(event);
        if (!event.isPropagationStopped()) sendByKey(event);
      }}
    >
      <Panel {...panel} />
    </div>
  );
}

/** Ctrl or Cmd with Enter does what the button does. Enter alone, pressed once too often, files nothing. */
function sendByKey(event: KeyboardEvent): void {
  const field = event.target;
  if (event.key !== 'Enter' || event.defaultPrevented) return;
  if (!(field instanceof HTMLElement) || !field.matches('input, select, textarea')) return;
  const sends = event.ctrlKey || event.metaKey;
  if (sends) field.closest('form')?.requestSubmit();
  if (sends || field.matches('input')) event.preventDefault();
}
