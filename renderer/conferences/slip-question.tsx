import type { ReactNode } from 'react';
import { SLIP_WARNING_END } from '#shared/conferences/slip';
import { useAskPanel } from '../common/ask-panel';
import { errorMessage } from '../common/press';

/** Sends a change, at first without saying that she wants it whatever the slip says. */
export type Send = (confirmed: { confirmed?: true }) => Promise<unknown>;
export type Change = (send: Send, changedHerMind?: () => void) => Promise<void>;

/** For what may stand on a slip that went home: then main refuses it at first, and she decides. */
export function useSlipQuestion(reload: () => Promise<unknown>): { change: Change; question: ReactNode } {
  const { ask, panel } = useAskPanel(reload);
  const change: Change = async (send, changedHerMind) => {
    try {
      await send({});
    } catch (failure) {
      const warning = errorMessage(failure);
      if (!warning.endsWith(SLIP_WARNING_END)) throw failure;
      ask({
        aria: 'Before changing what a slip says',
        title: 'Change it, though a slip went home?',
        changes: [warning],
        fields: [],
        confirm: 'Change it, I will tell them',
        run: () => send({ confirmed: true }),
        onLeave: changedHerMind,
      });
    }
  };
  return { change, question: panel };
}
