import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { ReasonLineToolbar } from './buttons';
import { CheckedForm, SendButton } from './checked-form';
import type { Next } from './draft';
import { useBorrowedFocus } from './focus';
import { LeaveCheck } from './leave-check';
import type { FormRefusal } from './missing-fields';

interface EntryFormProps {
  title?: ReactNode;
  /** Whether the form is part of a card. Otherwise the form is a card itself. */
  inCard?: boolean;
  refusal?: FormRefusal | null;
  /**
   * Hides the refusal until the form is sent. For one of several forms that are always open, or if the screen shows the
   * reason already.
   */
  waitsForPress?: boolean;
  confirm: string;
  /** Shows the button as a secondary one, if this form is not the main purpose of the screen. */
  quiet?: boolean;
  busy: boolean;
  afterPress: string | null;
  /**
   * Sends the form. If `next` is given, this has to resolve to whether the entry was saved, as `press` of `usePress` does.
   */
  onSubmit: () => unknown;
  /**
   * For a form that stays open for the next entry, in which the teacher can type on at once. Pass `emptied()` of its draft,
   * which clears the fields on sending.
   */
  next?: Next;
  /**
   * For a form that the teacher has opened: the id of the first field, the text and the action of the button that closes the
   * form, and an accessible name if it has no title. `begun` means that the form already holds text that she typed earlier.
   */
  opened?: { startAt: string; leave: string; onLeave: () => void; label?: string; begun?: boolean };
  children: ReactNode;
}

/**
 * A form with its button, and the reason why it cannot be sent yet. Enter in a field does the same as the button, even if
 * that is refused. If the answer is a refusal, nothing that was typed is lost.
 */
export function EntryForm({
  title,
  inCard = false,
  refusal = null,
  waitsForPress,
  confirm,
  quiet = false,
  busy,
  afterPress,
  onSubmit,
  next,
  opened,
  children,
}: EntryFormProps) {
  useBorrowedFocus(opened?.startAt);
  const { leaving, keep, ...leavesByKey } = useEscape(busy ? undefined : opened?.onLeave, opened?.begun);

  const send = (
    <SendButton
      className={quiet ? 'btn' : 'btn main'}
      waitsForPress={waitsForPress}
      busy={busy}
      afterPress={afterPress}
    >
      {confirm}
    </SendButton>
  );
  const form = (
    <CheckedForm
      {...leavesByKey}
      hidden={leaving}
      className={inCard ? `form ${opened ? 'opened' : ''}` : 'card form'}
      refusal={refusal}
      busy={busy}
      afterPress={afterPress}
      onSend={onSubmit}
      next={next}
    >
      {title && (inCard ? <h3>{title}</h3> : <h2>{title}</h2>)}
      {opened?.label ? (
        <fieldset className="form" aria-label={opened.label}>
          {children}
        </fieldset>
      ) : (
        children
      )}
      {opened ? (
        <ReasonLineToolbar>
          {send}
          <button type="button" className="btn" disabled={busy} onClick={opened.onLeave}>
            {opened.leave}
          </button>
        </ReasonLineToolbar>
      ) : (
        send
      )}
    </CheckedForm>
  );
  if (!opened) return form;
  return (
    <>
      {form}
      {leaving && <LeaveCheck onKeep={keep} onLeave={opened.onLeave} />}
    </>
  );
}

/** Closes an opened form on Escape. Asks first if the teacher has typed something into it. */
function useEscape(onLeave: (() => void) | undefined, begun = false) {
  const typed = useRef(begun);
  const goOnAt = useRef<Element | null>(null);
  const [leaving, setLeaving] = useState(false);
  useEffect(() => {
    if (!leaving && goOnAt.current instanceof HTMLElement) goOnAt.current.focus();
  }, [leaving]);
  return {
    leaving,
    keep: () => setLeaving(false),
    onInput: () => {
      typed.current = true;
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !onLeave) return;
      event.stopPropagation();
      goOnAt.current = document.activeElement;
      if (typed.current) setLeaving(true);
      else onLeave();
    },
  };
}
