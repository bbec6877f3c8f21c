import {
  type ComponentProps,
  createContext,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';

/** The message line of the `ReasonLineToolbar` around a button. Null if there is no such toolbar. */
const ReasonLineContext = createContext<RefObject<HTMLElement | null> | null>(null);

export interface ReasonedButtonProps extends Omit<ComponentProps<'button'>, 'onClick' | 'ref' | 'disabled'> {
  /** Why the button cannot act now, or null if it can. */
  reason: string | null;
  /**
   * Hides the reason until the button is pressed. For buttons in rows and toolbars, and for reasons that the screen shows
   * already.
   */
  waitsForPress?: boolean;
  /** The id of the field that gets the focus when a press is refused. */
  focusOnRefusal?: string;
  /**
   * Called when a press is refused. If this returns true, it has moved the focus itself, and `focusOnRefusal` is ignored.
   */
  onRefused?: () => boolean;
  /** Whether the button's own action is running. The button is disabled meanwhile. */
  busy?: boolean;
  /** The message that answers the last press, such as an error. */
  afterPress?: string | null;
  onClick?: () => void;
}

/**
 * A button that can be pressed even when it cannot act. It then shows its `reason` in gray. A refused press turns that text
 * amber, and focuses the field that needs attention.
 */
export function ReasonedButton({
  reason,
  waitsForPress = false,
  focusOnRefusal,
  onRefused,
  busy = false,
  afterPress = null,
  onClick,
  type = 'button',
  className = 'btn',
  ...attributes
}: ReasonedButtonProps) {
  const [refused, setRefused] = useState(0);
  const [refusedWith, setRefusedWith] = useState<string | null>(null);
  if (refusedWith !== null && refusedWith !== reason) setRefusedWith(null);
  const button = useFocusKeptWhileBusy(busy);
  const line = useContext(ReasonLineContext);
  const sentenceId = useId();
  const sentence = (waitsForPress ? refusedWith : reason) ?? afterPress;
  const answers = sentence !== reason || refusedWith !== null;
  const place = useSeen<HTMLSpanElement>(answers ? `${sentence} ${refused}` : null);

  const press = () => {
    if (reason === null) {
      onClick?.();
      return;
    }
    setRefused(refused + 1);
    setRefusedWith(reason);
    if (!onRefused?.() && focusOnRefusal) document.getElementById(focusOnRefusal)?.focus();
  };

  const drawn = (
    <button
      {...attributes}
      ref={button}
      className={className}
      type={reason === null ? type : 'button'}
      disabled={busy}
      aria-busy={busy || undefined}
      aria-describedby={sentence === null ? attributes['aria-describedby'] : sentenceId}
      onClick={press}
    />
  );
  const said = sentence !== null && (
    <span className={answers ? 'reason' : 'reason soft'} id={sentenceId} ref={place}>
      {sentence}
      {/* The count changes the text, so a screen reader says the sentence again at every refused press. */}
      {refused > 0 && <span className="unseen"> ({refused})</span>}
    </span>
  );

  if (line) {
    return (
      <>
        {drawn}
        {said && <InReasonLine line={line}>{said}</InReasonLine>}
      </>
    );
  }
  return (
    <div className="reasoned">
      {drawn}
      <div className="said" role="status">
        {said}
      </div>
    </div>
  );
}

function InReasonLine({ line, children }: { line: RefObject<HTMLElement | null>; children: ReactNode }) {
  // The toolbar's line comes after its buttons, so it does not exist yet in their first render. So this renders twice.
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  useLayoutEffect(drawAgain, []);
  return line.current && createPortal(children, line.current);
}

/**
 * A button loses the focus while `busy` disables it. This returns the focus afterwards, unless something else has it by
 * then.
 */
function useFocusKeptWhileBusy(busy: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  const had = useRef(false);
  useLayoutEffect(() => {
    if (busy) {
      had.current = document.activeElement === button.current;
    } else if (had.current) {
      had.current = false;
      // Without scrolling: the teacher may be about to press something else that she sees.
      if (document.activeElement === document.body) button.current?.focus({ preventScroll: true });
    }
  }, [busy]);
  return button;
}

/** Returns the ref for a message. Scrolls the message into view whenever its text changes. */
function useSeen<Place extends HTMLElement>(answer: string | null) {
  const place = useRef<Place>(null);
  useEffect(() => {
    if (answer !== null) place.current?.scrollIntoView({ block: 'nearest' });
  }, [answer]);
  return place;
}

/** The message of a control that is no `ReasonedButton`, such as a drop-down list or a whole form. */
export function RefusalHint({ sentence }: { sentence: string | null }) {
  const place = useSeen<HTMLParagraphElement>(sentence);
  return sentence === null ? null : (
    <p className="reason" role="status" ref={place}>
      {sentence}
    </p>
  );
}

/**
 * A row of buttons, with one line under them for all their messages. The line keeps its height, so nothing moves when a
 * message comes or goes.
 */
export function ReasonLineToolbar({
  className = 'toolbar',
  note,
  children,
}: {
  className?: string;
  note?: ReactNode;
  children: ReactNode;
}) {
  const line = useRef<HTMLDivElement>(null);
  return (
    <div>
      <div className={className}>
        <ReasonLineContext value={line}>{children}</ReasonLineContext>
      </div>
      <div className="reason-line" role="status" aria-atomic="false">
        {note !== undefined && note !== null && <span>{note}</span>}
        <div className="said" ref={line} />
      </div>
    </div>
  );
}
