import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { ReasonLineToolbar } from './buttons';
import { CheckedForm, SendButton } from './checked-form';
import { focusAtEnd } from './focus';
import { FocusTrap } from './focus-trap';
import { LeaveCheck, type LeaveCheckProps } from './leave-check';
import type { FormRefusal } from './missing-fields';
import { usePress } from './press';

interface PanelProps {
  /** The panel's accessible name. */
  label: string;
  heading: string;
  /** The id of the field that gets the focus first. If undefined, the focus stays where it is. */
  startAt: string | undefined;
  refusal: FormRefusal | null;
  confirm: string;
  /** Runs when the teacher confirms. If this rejects, the panel stays open and shows the error message. */
  onConfirm: () => Promise<unknown>;
  cancel: string;
  onCancel: () => void;
  /** Whether the panel holds typed text that would be lost. If so, the panel asks before it closes. */
  changed: boolean;
  leaveCheck?: Pick<LeaveCheckProps, 'title' | 'detail' | 'leaveLabel'>;
  children: ReactNode;
}

/** A form in a dialog. Keeps typed text if the action is refused, and asks before that text is lost. */
export function Panel(props: PanelProps) {
  const { refusal, changed, onConfirm, onCancel } = props;
  const [leaving, setLeaving] = useState(false);
  const { press, answerFor, busy } = usePress<'confirm'>();
  const goOnAt = useRef(props.startAt);
  const panelId = useId();

  useEffect(() => {
    if (leaving) return;
    const start = goOnAt.current === undefined ? null : document.getElementById(goOnAt.current);
    // Without fields, the focus stays where it was. The panel only takes it if no element has it.
    if (start) focusAtEnd(start);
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
      {/* A click beside the controls focuses the panel itself, so that Escape still works. */}
      <FocusTrap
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
      </FocusTrap>
    </div>
  );
}
