import { useId } from 'react';

/** The id of the button that returns to the unsaved text. */
export const KEEP_WORKING = 'keep-working';

export interface LeaveCheckProps {
  title?: string;
  detail?: string;
  /** Shown after `detail`, in place of "Nothing has been saved." */
  stands?: string;
  onKeep: () => void;
  onLeave: () => void;
  leaveLabel?: string;
}

/** Asks before typed text is lost. Escape keeps the text, and only the leave button drops it. */
export function LeaveCheck({
  title = 'Leave this without finishing?',
  detail = 'What you typed here goes with it.',
  stands = 'Nothing has been saved.',
  onKeep,
  onLeave,
  leaveLabel = 'Leave it',
}: LeaveCheckProps) {
  const heading = useId();
  return (
    <fieldset
      className="leave-check"
      aria-labelledby={heading}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        onKeep();
      }}
    >
      <h2 id={heading}>{title}</h2>
      <p>
        {detail} {stands}
      </p>
      <div className="toolbar">
        {/* biome-ignore lint/a11y/noAutofocus: the answer that keeps the work is the one a hasty Enter gives. */}
        <button type="button" className="btn main" id={KEEP_WORKING} autoFocus onClick={onKeep}>
          Keep working on it
        </button>
        <button type="button" className="btn" onClick={onLeave}>
          {leaveLabel}
        </button>
      </div>
    </fieldset>
  );
}
