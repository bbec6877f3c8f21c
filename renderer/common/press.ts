import { useCallback, useId, useRef, useState } from 'react';
import { forgetAnswers } from './known-answers';
import { useSaid } from './notice';

/** What a failure says to the teacher: the sentence main sent, or the thing itself as text. */
export function errorMessage(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}

export interface Press<Where extends string = string> {
  /** The sentence held for this control, or none. */
  answerFor: (where: Where) => string | null;
  /** Runs the operation for a control. Says whether it completed; never fails itself. */
  press: (where: Where, operation: () => Promise<unknown>) => Promise<boolean>;
  /** Puts a sentence beside a control, or takes the held one away. */
  say: (where: Where, sentence: string | null) => void;
  /** Whether an operation of this control is running, or of any control. */
  busy: (where?: Where) => boolean;
  /** Gives an outcome to what no press of this section did, such as a paper that was delivered. */
  tell: (outcome: string) => void;
  /** The text that the last operation gave, for the foot of the window (`Answer`), or null. */
  outcome: string | null;
}

/**
 * The answers of one section's controls. At most one sentence is held, for the control that was
 * pressed last, so an old answer is gone as soon as anything else is tried. With `reload`, what the
 * section shows is read again after every operation that completed. An outcome that is about one `place`, such as a class,
 * goes out of sight with it.
 */
export function usePress<Where extends string = string>(
  reload?: () => Promise<unknown>,
  place?: string,
): Press<Where> {
  const [held, setHeld] = useState<{ where: Where; sentence: string } | null>(null);
  const [outcome, setOutcome] = useSaid(place);
  const [running, setRunning] = useState<readonly Where[]>([]);
  const latest = useRef({ reload, setOutcome });
  latest.current = { reload, setOutcome };

  const press = useCallback(async (where: Where, operation: () => Promise<unknown>) => {
    const { setOutcome } = latest.current;
    setHeld(null);
    setOutcome(null);
    setRunning((others) => [...others, where]);
    forgetAnswers();
    try {
      const given = await operation().finally(forgetAnswers);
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
 * For a form that is open beside others of its section. What it was refused stands in it until it is sent again or closed,
 * whatever is pressed elsewhere; what it has done is told, and read again, by the section.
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
      // Refused, it is refused here as well.
      await sending;
    });
  return { ...own, press };
}
