import type { ComponentProps, KeyboardEvent } from 'react';
import { sendByKey } from '../common/checked-form';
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
