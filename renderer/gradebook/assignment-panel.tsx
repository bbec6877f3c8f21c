import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ReasonedButton, ReasonLineToolbar } from '../common/buttons';
import { FocusInside } from '../common/focus-inside';
import { LeaveCheck } from '../common/leave-check';
import { usePress } from '../common/press';

interface AssignmentPanelProps {
  /** The panel's accessible name. */
  label: string;
  heading: string;
  /** The id of the field that has the focus at first. */
  firstField: string;
  /** Why the form cannot be sent now, or null, and the field to mend. */
  problem: string | null;
  problemField: string;
  send: string;
  onSend: () => Promise<void>;
  /** The button that leaves; it asks first when something typed would be lost. */
  leave: string;
  changed: boolean;
  leaveCheck: { title: string; detail: string; leaveLabel: string };
  onLeave: () => void;
  children: ReactNode;
}

/** The form of one assignment over the screen. Whatever is typed survives a refusal, and is never left by accident. */
export function AssignmentPanel(props: AssignmentPanelProps) {
  const { problem, changed, onLeave } = props;
  const [leaving, setLeaving] = useState(false);
  const { press, answerFor, busy } = usePress<'send'>();
  const goOnAt = useRef(props.firstField);

  useEffect(() => {
    if (!leaving) document.getElementById(goOnAt.current)?.focus();
  }, [leaving]);

  const leaveNow = () => {
    if (!changed) {
      onLeave();
      return;
    }
    const focused = document.activeElement;
    goOnAt.current = focused?.matches('input, select') ? focused.id : props.firstField;
    setLeaving(true);
  };

  return (
    <div className="scrim">
      <FocusInside
        className="panel"
        role="dialog"
        aria-modal="true"
        aria-label={props.label}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || busy() || leaving) return;
          event.stopPropagation();
          leaveNow();
        }}
      >
        {leaving ? (
          <LeaveCheck {...props.leaveCheck} onKeep={() => setLeaving(false)} onLeave={onLeave} />
        ) : (
          <>
            <h2>{props.heading}</h2>
            <form
              className="form"
              onSubmit={(event) => {
                event.preventDefault();
                if (problem === null && !busy()) void press('send', props.onSend);
              }}
            >
              {props.children}
              <ReasonLineToolbar>
                <ReasonedButton
                  type="submit"
                  className="btn main"
                  reason={problem}
                  focusOnRefusal={props.problemField}
                  busy={busy()}
                  afterPress={answerFor('send')}
                >
                  {props.send}
                </ReasonedButton>
                <button type="button" className="btn" disabled={busy()} onClick={leaveNow}>
                  {props.leave}
                </button>
              </ReasonLineToolbar>
            </form>
          </>
        )}
      </FocusInside>
    </div>
  );
}
