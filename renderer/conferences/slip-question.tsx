import { type ReactNode, useEffect, useRef } from 'react';
import { SLIP_WARNING_END } from '#shared/conferences/slip';
import { useAskPanel } from '../common/ask-panel';
import { errorMessage } from '../common/press';

/** Sends a change to main. `confirmed` is set once the teacher has agreed to contradict the printed slip. */
export type Send = (confirmed: { confirmed?: true }) => Promise<unknown>;
export type Change = (send: Send, changedHerMind?: () => void) => Promise<void>;

interface Question {
  warning: string;
  send: Send;
  changedHerMind: (() => void) | undefined;
}

/**
 * The questions are asked one after another: one press can save a changed text and change something else. They are kept
 * outside the component, because a text can be sent as the teacher leaves the screen. Then she is asked when she comes back.
 */
let unanswered: readonly Question[] = [];

/** For changes that may contradict a printed slip. Main refuses such a change at first, and the teacher decides. */
export function useSlipQuestion(reload: () => Promise<unknown>): { change: Change; question: ReactNode } {
  const { ask, panel } = useAskPanel(reload);
  const askedLast = useRef<Question>(undefined);
  const askFirst = () => {
    const [first] = unanswered;
    // The question may have been asked while the teacher was on another screen, and be open already.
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
