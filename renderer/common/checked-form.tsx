import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { ReasonedButton, type ReasonedButtonProps } from './buttons';
import { type Control, type Faults, faultOf, faultsIn, typedFault } from './field-check';
import type { FormRefusal } from './refusal';

const NONE: Faults = new Map();

interface Checked {
  faults: Faults;
  refusal: FormRefusal | null;
  /** Says under each field what is wrong with it and goes to the first one. Whether there was any. */
  refuse: (look: (control: Control) => string | undefined) => boolean;
}

const CheckedContext = createContext<Checked>({ faults: NONE, refusal: null, refuse: () => false });

/** What the form around a field has found wrong with it. */
export const useFaultOf = (id: string): string | undefined => useContext(CheckedContext).faults.get(id);

interface CheckedFormProps extends Omit<ComponentProps<'form'>, 'onSubmit' | 'onChange' | 'ref'> {
  /** Why it cannot be sent yet, whatever the fields hold. It stands at the button. */
  refusal?: FormRefusal | null;
  busy: boolean;
  onSend: () => void;
}

/**
 * A form that looks at its fields before anything is sent, and says under each one what is wrong.
 * Enter in a field does what its `SendButton` does, a refusal included; with Ctrl or Cmd also where it begins a new line.
 */
export function CheckedForm({
  refusal = null,
  busy,
  onSend,
  onKeyDown,
  children,
  ...attributes
}: CheckedFormProps) {
  const form = useRef<HTMLFormElement>(null);
  const [faults, setFaults] = useState(NONE);
  const [, lookAgain] = useReducer((looks: number) => looks + 1, 0);

  const refuse = useCallback((look: (control: Control) => string | undefined) => {
    if (!form.current) return false;
    const found = faultsIn(form.current, look);
    // The sentence has to be there before the page can scroll to it.
    flushSync(() => setFaults(found));
    const [first] = found.keys();
    const field = first === undefined ? null : document.getElementById(first);
    field?.focus();
    field?.parentElement?.scrollIntoView({ block: 'nearest' });
    return found.size > 0;
  }, []);

  // Whatever was said goes as soon as it is no longer true; nothing new is said while she types.
  useEffect(() => {
    if (faults.size === 0 || !form.current) return;
    const now = faultsIn(form.current, refusal ? typedFault : faultOf);
    const left = new Map([...now].filter(([id]) => faults.has(id)));
    const same = left.size === faults.size && [...left].every(([id, fault]) => faults.get(id) === fault);
    if (!same) setFaults(left);
  });

  const checked = useMemo(() => ({ faults, refusal, refuse }), [faults, refusal, refuse]);
  return (
    <CheckedContext value={checked}>
      <form
        {...attributes}
        ref={form}
        noValidate
        onKeyDown={(event) => {
          onKeyDown?.(event);
          sendByControlEnter(event);
        }}
        onChange={() => {
          if (faults.size > 0) lookAgain();
        }}
        onSubmit={(event) => {
          event.preventDefault();
          if (refusal) event.currentTarget.querySelector<HTMLElement>('[data-sends]')?.click();
          else if (!busy && !refuse(faultOf)) {
            event.currentTarget.dataset.sent = '';
            onSend();
          }
        }}
      >
        {children}
        {/* A refused button submits nothing, and without a submit button Enter would do nothing at all. */}
        <button type="submit" hidden />
      </form>
    </CheckedContext>
  );
}

/** The button that sends the form around it. It carries the form's refusal. */
export function SendButton(props: Omit<ReasonedButtonProps, 'type' | 'reason' | 'focusOnRefusal'>) {
  const { faults, refusal, refuse } = useContext(CheckedContext);
  return (
    <ReasonedButton
      className="btn main"
      {...props}
      // What an earlier try was answered is no news beside what is wrong with this one.
      afterPress={faults.size > 0 ? null : props.afterPress}
      type="submit"
      data-sends
      data-refused={props.afterPress ? '' : undefined}
      reason={refusal?.sentence ?? null}
      focusOnRefusal={refusal?.focus}
      // What is half typed is better explained than missed.
      onRefused={() => refuse(typedFault)}
      // The second click of two would send it again.
      onClickCapture={(event) => event.detail > 1 && event.preventDefault()}
    />
  );
}

const isField = (target: EventTarget): target is HTMLElement =>
  target instanceof HTMLElement && target.matches('input, select, textarea');

function sendByControlEnter(event: KeyboardEvent<HTMLFormElement>): void {
  const { key, ctrlKey, metaKey, target, currentTarget, defaultPrevented } = event;
  if (key !== 'Enter' || !(ctrlKey || metaKey) || defaultPrevented || !isField(target)) return;
  currentTarget.requestSubmit();
  event.preventDefault();
}

/** Around a form in which Enter alone, pressed once too often, must file nothing. */
export function holdEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && isField(event.target) && event.target.matches('input')) event.preventDefault();
}
