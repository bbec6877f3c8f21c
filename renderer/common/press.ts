import { useCallback, useId, useRef, useState } from 'react';
import { clearCachedAnswers } from './answer-cache';
import { useMessageFor } from './notice';

/** Returns what the teacher reads about a failure: mostly the sentence that main sent. */
export function errorMessage(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}

export interface Press<Where extends string = string> {
  /** Returns the message for this control, or null. */
  answerFor: (where: Where) => string | null;
  /** Runs the operation of a control. Resolves to whether it succeeded, and never rejects. */
  press: (where: Where, operation: () => Promise<unknown>) => Promise<boolean>;
  /** Shows a message at a control. With null, removes the current message. */
  say: (where: Where, sentence: string | null) => void;
  /** Whether an operation of this control is running or, without `where`, of any control. */
  busy: (where?: Where) => boolean;
  /** Sets the `outcome` for something that did not go through `press`, such as a printed document. */
  tell: (outcome: string) => void;
  /** The text that the last operation returned, or null. `StatusLine` shows it at the foot of the window. */
  outcome: string | null;
}

/**
 * Runs the operations of one section's controls, and holds their messages. There is only one message at a time, at the
 * control that was pressed last: an old one goes as soon as the teacher tries anything else. `reload` runs after every
 * operation that succeeded. If `place` is given, such as a class, an outcome is shown only while that place is chosen.
 */
export function usePress<Where extends string = string>(
  reload?: () => Promise<unknown>,
  place?: string,
): Press<Where> {
  const [held, setHeld] = useState<{ where: Where; sentence: string } | null>(null);
  const [outcome, setOutcome] = useMessageFor(place);
  const [running, setRunning] = useState<readonly Where[]>([]);
  const latest = useRef({ reload, setOutcome });
  latest.current = { reload, setOutcome };

  const press = useCallback(async (where: Where, operation: () => Promise<unknown>) => {
    const { setOutcome } = latest.current;
    setHeld(null);
    setOutcome(null);
    setRunning((others) => [...others, where]);
    clearCachedAnswers();
    try {
      const given = await operation().finally(clearCachedAnswers);
      if (typeof given === 'string') setOutcome(given);
      await latest.current.reload?.();
      return true;
    } catch (failure) {
      setHeld({ where, sentence: errorMessage(failure) });
      return false;
    } finally {
      setRunning((all) => all.toSpliced(all.indexOf(where), 1));
    }
  }, []);

  const say = useCallback((where: Where, sentence: string | null) => {
    setHeld(sentence === null ? null : { where, sentence });
  }, []);

  const tell = useCallback((sentence: string) => {
    setHeld(null);
    latest.current.setOutcome(sentence);
  }, []);

  return {
    press,
    say,
    tell,
    outcome,
    answerFor: (where) => (held?.where === where ? held.sentence : null),
    busy: (where) => (where === undefined ? running.length > 0 : running.includes(where)),
  };
}

/**
 * For a form that is open beside others in its section. A refusal stays in the form until it is sent again or closed,
 * whatever the teacher presses elsewhere. The section shows the outcome, and loads its data again.
 */
export function useOwnPress(section: Press): Press {
  const own = usePress();
  const form = useId();
  const press: Press['press'] = (where, operation) =>
    own.press(where, async () => {
      let sending: Promise<unknown> | undefined;
      await section.press(form, () => {
        sending = operation();
        return sending;
      });
      // `section.press` never rejects. This passes a refusal on to the form.
      await sending;
    });
  return { ...own, press };
}
