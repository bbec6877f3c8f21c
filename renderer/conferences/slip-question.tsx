import { type ReactNode, useEffect, useRef } from 'react';
import { SLIP_WARNING_END } from '#shared/conferences/slip';
import { useAskPanel } from '../common/ask-panel';
import { errorMessage } from '../common/press';

/** Sends a change, at first without saying that she wants it whatever the slip says. */
export type Send = (confirmed: { confirmed?: true }) => Promise<unknown>;
export type Change = (send: Send, changedHerMind?: () => void) => Promise<void>;

interface Question {
  warning: string;
  send: Send;
  changedHerMind: (() => void) | undefined;
}

/**
 * Asked one after another: one press can leave a changed text and change something else. What was typed on the way
 * to another screen is asked about when she comes back.
 */
let unanswered: readonly Question[] = [];

/** For what may stand on a slip that went home: then main refuses it at first, and she decides. */
export function useSlipQuestion(reload: () => Promise<unknown>): { change: Change; question: ReactNode } {
  const { ask, panel } = useAskPanel(reload);
  const askedLast = useRef<Question>(undefined);
  const askFirst = () => {
    const [first] = unanswered;
    // It may have been asked while she was away, and still be open.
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
