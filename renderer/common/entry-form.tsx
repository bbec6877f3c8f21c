import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { ReasonLineToolbar } from './buttons';
import { CheckedForm, SendButton } from './checked-form';
import type { Next } from './draft';
import { useBorrowedFocus } from './focus';
import { LeaveCheck } from './leave-check';
import type { FormRefusal } from './refusal';

interface EntryFormProps {
  title?: ReactNode;
  /** It stands in a card with other things. */
  inCard?: boolean;
  refusal?: FormRefusal | null;
  /** One of several forms that always stand open, or the screen says it already: its refusal is not shown until it is sent. */
  waitsForPress?: boolean;
  confirm: string;
  /** Not what the teacher came here to do. */
  quiet?: boolean;
  busy: boolean;
  afterPress: string | null;
  /** With `next` it gives the promise of the press. */
  onSubmit: () => unknown;
  /** For a form that stays open: what the press empties (`emptied` of its draft). She types on at once. */
  next?: Next;
  /**
   * For a form that was opened: the field it starts in, the way to close it, and a name if it has no title. `begun` says
   * that words typed earlier stand in it.
   */
  opened?: { startAt: string; leave: string; onLeave: () => void; label?: string; begun?: boolean };
  children: ReactNode;
}

/**
 * Fields, the button that sends them, and why it cannot yet. Enter in a field does what the button does,
 * a refusal included. What was typed stays until the sending has succeeded.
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

/** Escape closes a form that was opened. It asks first when something was typed into it. */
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
