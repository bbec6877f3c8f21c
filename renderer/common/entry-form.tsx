import { type ReactNode, useState } from 'react';
import { ReasonedButton, ReasonLineToolbar } from './buttons';
import { halfTypedDateIn } from './date-input';
import { useBorrowedFocus } from './focus';
import type { FormRefusal } from './refusal';

interface EntryFormProps {
  title?: ReactNode;
  /** It stands in a card with other things. */
  inCard?: boolean;
  refusal?: FormRefusal | null;
  /** One of several forms that always stand open: its refusal is not shown until it is sent. */
  waitsForPress?: boolean;
  confirm: string;
  /** Not what the teacher came here to do. */
  quiet?: boolean;
  busy: boolean;
  afterPress: string | null;
  onSubmit: () => void;
  /** For a form that was opened: the field it starts in, the way to close it, and a name if it has no title. */
  opened?: { startAt: string; leave: string; onLeave: () => void; label?: string };
  children: ReactNode;
}

const HALF_A_DATE = 'That date is not complete. It needs a month, a day and a year of four digits.';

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
  opened,
  children,
}: EntryFormProps) {
  useBorrowedFocus(opened?.startAt);
  const [halfADate, setHalfADate] = useState(false);

  const send = (
    <ReasonedButton
      type="submit"
      className={quiet ? 'btn' : 'btn main'}
      reason={refusal?.sentence ?? null}
      waitsForPress={waitsForPress}
      data-sends
      focusOnRefusal={refusal?.focus}
      busy={busy}
      afterPress={halfADate ? HALF_A_DATE : afterPress}
    >
      {confirm}
    </ReasonedButton>
  );
  return (
    <form
      className={inCard ? `form ${opened ? 'opened' : ''}` : 'card form'}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        const unfinished = halfTypedDateIn(event.currentTarget);
        setHalfADate(unfinished !== undefined);
        if (refusal) event.currentTarget.querySelector<HTMLElement>('[data-sends]')?.click();
        else if (unfinished) unfinished.focus();
        else if (!busy) onSubmit();
      }}
    >
      {title && (inCard ? <h3>{title}</h3> : <h2>{title}</h2>)}
      {opened?.label ? (
        <fieldset className="form" aria-label={opened.label}>
          {children}
        </fieldset>
      ) : (
        children
      )}
      {/* A refused button submits nothing, and without a submit button Enter would do nothing at all. */}
      <button type="submit" hidden />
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
    </form>
  );
}
