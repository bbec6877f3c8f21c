import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { ReasonLineToolbar } from './buttons';
import { CheckedForm, SendButton } from './checked-form';
import { beginIn } from './focus';
import { FocusInside } from './focus-inside';
import { LeaveCheck, type LeaveCheckProps } from './leave-check';
import { usePress } from './press';
import type { FormRefusal } from './refusal';

interface PanelProps {
  /** The panel's accessible name. */
  label: string;
  heading: string;
  /** The id of the field that has the focus at first. */
  startAt: string | undefined;
  refusal: FormRefusal | null;
  confirm: string;
  /** Does the work. When it fails, the panel stays open with the failure's sentence. */
  onConfirm: () => Promise<unknown>;
  cancel: string;
  onCancel: () => void;
  /** Something was typed that would be lost, so the panel asks before it goes. */
  changed: boolean;
  leaveCheck?: Pick<LeaveCheckProps, 'title' | 'detail' | 'leaveLabel'>;
  children: ReactNode;
}

/** A form over the screen. What is typed into it survives a refusal, and is never left by accident. */
export function Panel(props: PanelProps) {
  const { refusal, changed, onConfirm, onCancel } = props;
  const [leaving, setLeaving] = useState(false);
  const { press, answerFor, busy } = usePress<'confirm'>();
  const goOnAt = useRef(props.startAt);
  const panelId = useId();

  useEffect(() => {
    if (leaving) return;
    const start = goOnAt.current === undefined ? null : document.getElementById(goOnAt.current);
    // Without fields it leaves the focus where it was, unless what had it has gone.
    if (start) beginIn(start);
    else if (document.activeElement === document.body) document.getElementById(panelId)?.focus();
  }, [leaving, panelId]);

  const running = busy();
  const leave = () => {
    if (!changed) {
      onCancel();
      return;
    }
    const focused = document.activeElement;
    if (focused?.matches('input, select, textarea')) goOnAt.current = focused.id;
    setLeaving(true);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus where it is.
    <div
      className="scrim"
      onMouseDown={(event) => event.target === event.currentTarget && event.preventDefault()}
    >
      {/* A press beside its controls gives it the focus, so that it still hears Escape. */}
      <FocusInside
        id={panelId}
        tabIndex={-1}
        className="panel"
        role="dialog"
        aria-modal="true"
        aria-label={props.label}
        data-half-typed={(changed && !running) || undefined}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || running || leaving) return;
          event.stopPropagation();
          leave();
        }}
      >
        {leaving ? (
          <LeaveCheck {...props.leaveCheck} onKeep={() => setLeaving(false)} onLeave={onCancel} />
        ) : (
          <h2>{props.heading}</h2>
        )}
        <CheckedForm
          hidden={leaving}
          refusal={refusal}
          busy={running}
          onSend={() => void press('confirm', onConfirm)}
        >
          {props.children}
          <ReasonLineToolbar>
            <SendButton busy={running} afterPress={answerFor('confirm')}>
              {props.confirm}
            </SendButton>
            <button type="button" className="btn" disabled={running} onClick={leave}>
              {props.cancel}
            </button>
          </ReasonLineToolbar>
        </CheckedForm>
      </FocusInside>
    </div>
  );
}
