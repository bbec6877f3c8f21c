import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type SyntheticEvent,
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
import type { Next } from './draft';
import { type Control, type Faults, faultOf, faultsIn, typedFault } from './field-check';
import { KEEP_WORKING } from './leave-check';
import { DOUBLE_PRESS_MS } from './not-meant';
import { Refused } from './not-saved';
import type { FormRefusal } from './refusal';

const NONE: Faults = new Map();

interface Checked {
  faults: Faults;
  refusal: FormRefusal | null;
  /** She types the next thing while this one is sent. */
  goesOn: boolean;
  /** How often it was sent. */
  sendings: number;
  /** Says under each field what is wrong with it and goes to the first one. Whether there was any. */
  refuse: (look: (control: Control) => string | undefined) => boolean;
}

const CheckedContext = createContext<Checked>({
  faults: NONE,
  refusal: null,
  goesOn: false,
  sendings: 0,
  refuse: () => false,
});

/** What the form around a field has found wrong with it. */
export const useFaultOf = (id: string): string | undefined => useContext(CheckedContext).faults.get(id);

interface CheckedFormProps extends Omit<ComponentProps<'form'>, 'onSubmit' | 'onChange' | 'ref'> {
  /** Why it cannot be sent yet, whatever the fields hold. It stands at the button. */
  refusal?: FormRefusal | null;
  busy: boolean;
  /** What the last sending was answered. */
  afterPress?: string | null;
  /** With `next` it gives the promise of the press, which says whether it completed. */
  onSend: () => unknown;
  /**
   * For a form that stays open: what the press empties (`emptied` of its draft, or `KEEPS_WORDS`). She types on at once,
   * and no answer touches that. Without it the form waits for the answer: it keeps the focus, and takes no changes.
   */
  next?: Next;
}

/**
 * A form that looks at its fields before anything is sent, and says under each one what is wrong.
 * Enter in a field does what its `SendButton` does, a refusal included; with Ctrl or Cmd also where it begins a new line.
 */
export function CheckedForm({
  refusal = null,
  busy,
  afterPress = null,
  onSend,
  next,
  onKeyDown,
  children,
  ...attributes
}: CheckedFormProps) {
  const form = useRef<HTMLFormElement>(null);
  const [faults, setFaults] = useState(NONE);
  const [, lookAgain] = useReducer((looks: number) => looks + 1, 0);
  const [sendings, countSending] = useReducer((times: number) => times + 1, 0);
  const typedSince = useRef(false);
  const pressedAt = useRef(Number.NEGATIVE_INFINITY);
  const waits = busy && !next;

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

  const submit = (event: SyntheticEvent<HTMLFormElement>) => {
    event.preventDefault();
    const { currentTarget, timeStamp } = event;
    // What was refused can be sent again as it is.
    const isNew = typedSince.current || next?.hasUnsentWords || afterPress !== null;
    const isSecond = timeStamp - pressedAt.current < DOUBLE_PRESS_MS && isField(document.activeElement);
    pressedAt.current = timeStamp;
    // What is still in the fields is filed once, also when she presses Enter twice, and nothing is missing in them then.
    if (waits || ((busy || (next && isSecond)) && !isNew)) return;
    if (refusal) return currentTarget.querySelector<HTMLElement>('[data-sends]')?.click();
    if (refuse(faultOf)) return;
    currentTarget.dataset.sent = '';
    typedSince.current = false;
    countSending();
    const sending = onSend();
    if (next && sending instanceof Promise) void goOn(currentTarget, next, sending);
  };

  const goesOn = next !== undefined;
  const checked = useMemo(
    () => ({ faults, refusal, goesOn, sendings, refuse }),
    [faults, refusal, goesOn, sendings, refuse],
  );
  return (
    <CheckedContext value={checked}>
      <form
        {...attributes}
        ref={form}
        noValidate
        {...heldWhile(waits)}
        // While it asks whether she wants to leave it.
        data-shown-by={attributes.hidden ? KEEP_WORKING : undefined}
        // Whoever leaves before the answer is here finds it when she comes back.
        data-half-typed={busy ? 'sending' : next?.hasUnsentElsewhere || undefined}
        onKeyDown={(event) => {
          onKeyDown?.(event);
          sendByControlEnter(event);
        }}
        onChange={() => {
          typedSince.current = true;
          if (faults.size > 0) lookAgain();
        }}
        onSubmit={submit}
      >
        {children}
        {next && <Refused next={next} afterPress={afterPress} />}
        {/* A refused button submits nothing, and without a submit button Enter would do nothing at all. */}
        <button type="submit" hidden />
      </form>
    </CheckedContext>
  );
}

/**
 * For fields that go once they are saved: until then they keep the focus, and take no changes. A field whose change
 * nobody hears is put back at once.
 */
export const heldWhile = (saving: boolean) => ({
  'aria-busy': saving || undefined,
  onChangeCapture: (event: SyntheticEvent) => saving && event.stopPropagation(),
  onClickCapture: (event: SyntheticEvent) => saving && event.stopPropagation(),
});

/** Empties the form for the next thing, which begins in the first field that was emptied. */
async function goOn(form: HTMLFormElement, next: Next, sending: Promise<boolean>): Promise<void> {
  const fields = [...form.querySelectorAll<Control>('input, select, textarea')];
  const sent = fields.map((field) => [field, wordsIn(field)] as const);
  const bringBack = flushSync(next.empty);
  const emptied = sent.filter(([field, words]) => words && !(field.isConnected && wordsIn(field) === words));
  emptied.find(([field]) => field.isConnected)?.[0].focus();
  if (await sending) return;
  delete form.dataset.sent;
  if (emptied.length > 0) bringBack(emptied.map(([, words]) => words).join(' · '));
}

/** As she reads them. A tick has none. */
function wordsIn(field: Control): string {
  if (field instanceof HTMLSelectElement) return field.value && (field.selectedOptions[0]?.text ?? '');
  return /checkbox|radio/.test(field.type) ? '' : field.value.trim();
}

/** The button that sends the form around it. It carries the form's refusal. */
export function SendButton(props: Omit<ReasonedButtonProps, 'type' | 'reason' | 'focusOnRefusal'>) {
  const { faults, refusal, goesOn, sendings, refuse } = useContext(CheckedContext);
  // The sentence goes with any other press, and what was refused is as unsaved as before.
  const [refused, setRefused] = useState<number | null>(null);
  if (props.afterPress && refused !== sendings) setRefused(sendings);
  return (
    <ReasonedButton
      className="btn main"
      {...props}
      busy={props.busy && !goesOn}
      // What an earlier try was answered is no news beside what is wrong with this one.
      afterPress={faults.size > 0 ? null : props.afterPress}
      type="submit"
      data-sends
      data-once
      data-refused={refused === sendings ? '' : undefined}
      reason={refusal?.sentence ?? null}
      focusOnRefusal={refusal?.focus}
      // What is half typed is better explained than missed.
      onRefused={() => refuse(typedFault)}
    />
  );
}

const isField = (target: EventTarget | null): target is HTMLElement =>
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
