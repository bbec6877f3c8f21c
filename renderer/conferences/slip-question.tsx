import { type ReactNode, useEffect, useRef } from 'react';
import { SLIP_WARNING_END } from '#shared/conferences/slip';
import { useAskPanel } from '../common/ask-panel';
import { errorMessage } from '../common/press';

/** Sends a change to main. `confirmed` is set once the teacher has agreed to it, although a printed slip says otherwise. */
export type Send = (confirmed: { confirmed?: true }) => Promise<unknown>;
export type Change = (send: Send, changedHerMind?: () => void) => Promise<void>;

interface Question {
  warning: string;
  send: Send;
  changedHerMind: (() => void) | undefined;
}

/**
 * There can be two questions at once, because a press on a button also saves the text that was just changed. They are asked
 * one after another. They are kept outside the component, because a text can be sent as the teacher leaves the screen. Then
 * she is asked when she comes back.
 */
let unanswered: readonly Question[] = [];

/**
 * For changes to an appointment. If the family has a printed slip that would then be wrong, main refuses the change until
 * the teacher has confirmed it.
 */
export function useSlipQuestion(reload: () => Promise<unknown>): { change: Change; question: ReactNode } {
  const { ask, panel } = useAskPanel(reload);
  const askedLast = useRef<Question>(undefined);
  const askFirst = () => {
    const [first] = unanswered;
    // The question is open already if it was asked while the teacher was on another screen.
    if (!first || first === askedLast.current) return;
    askedLast.current = first;
    const goOn = () => {
      unanswered = unanswered.filter((each) => each !== first);
      askFirst();
    };
    ask({
      aria: 'Before changing what a slip says',
      title: 'Change it, though a slip went home?',
      changes: [first.warning],
      fields: [],
      confirm: 'Change it, I will tell them',
      run: async () => {
        await first.send({ confirmed: true });
        goOn();
      },
      onLeave: () => {
        first.changedHerMind?.();
        goOn();
      },
    });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only for what waits when she comes back.
  useEffect(askFirst, []);

  const change: Change = async (send, changedHerMind) => {
    try {
      await send({});
    } catch (failure) {
      const warning = errorMessage(failure);
      if (!warning.endsWith(SLIP_WARNING_END)) throw failure;
      unanswered = [...unanswered, { warning, send, changedHerMind }];
      if (unanswered.length === 1) askFirst();
    }
  };
  return { change, question: panel };
}
