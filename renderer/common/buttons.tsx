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

/** The reason line of the toolbar around a control, if there is one. */
const ReasonLineContext = createContext<RefObject<HTMLElement | null> | null>(null);

export interface ReasonedButtonProps extends Omit<ComponentProps<'button'>, 'onClick' | 'ref' | 'disabled'> {
  /** Why the control cannot act now, or null when it can. */
  reason: string | null;
  /** For one of many, such as the buttons of rows and toolbars, and for what the screen says already: not shown until it is pressed. */
  waitsForPress?: boolean;
  /** The field that gets the focus when a press is refused. */
  focusOnRefusal?: string;
  /** Called for a refused press. With true the focus has been taken care of. */
  onRefused?: () => boolean;
  /** The control's own operation is running. */
  busy?: boolean;
  /** What the last press answered. */
  afterPress?: string | null;
  onClick?: () => void;
}

/**
 * A button that is never greyed out: while it cannot act it says why, softly, until a press is refused.
 * That press leads to the field that needs attention.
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
  // The line stands after its controls, so it is not there yet when both are drawn for the first time.
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  useLayoutEffect(drawAgain, []);
  return line.current && createPortal(children, line.current);
}

/** A disabled button loses the focus; whoever pressed it with the keyboard gets it back afterwards. */
function useFocusKeptWhileBusy(busy: boolean) {
  const button = useRef<HTMLButtonElement>(null);
  const had = useRef(false);
  useLayoutEffect(() => {
    if (busy) {
      had.current = document.activeElement === button.current;
    } else if (had.current) {
      had.current = false;
      if (document.activeElement === document.body) button.current?.focus();
    }
  }, [busy]);
  return button;
}

/** Brings what answers a press into sight, each time that it says something. */
function useSeen<Place extends HTMLElement>(answer: string | null) {
  const place = useRef<Place>(null);
  useEffect(() => {
    if (answer !== null) place.current?.scrollIntoView({ block: 'nearest' });
  }, [answer]);
  return place;
}

/** The answer of a control that is not a reasoned button, such as a list or a whole form. */
export function RefusalHint({ sentence }: { sentence: string | null }) {
  const place = useSeen<HTMLParagraphElement>(sentence);
  return sentence === null ? null : (
    <p className="reason" role="status" ref={place}>
      {sentence}
    </p>
  );
}

/**
 * Buttons in a row with one line under them for every sentence they carry. The line keeps its height,
 * so no control moves when a sentence comes or goes.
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
