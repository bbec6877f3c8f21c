import { useState } from 'react';
import { usePress } from '../common/press';

/** How every card of a screen acts: one answer at a time, and everything is read again afterwards. */
export interface Actions {
  /** What the last action answered, for the top of the screen. */
  answer: string | null;
  /** Runs an action for a control. A text it gives is the answer; a refusal stands beside the control. */
  act: (control: string, action: () => Promise<unknown>) => Promise<boolean>;
  answerFor: (control: string) => string | null;
  busy: (control: string) => boolean;
}

export function useActions(reload: () => Promise<unknown>): Actions {
  const [answer, setAnswer] = useState<string | null>(null);
  const { press, answerFor, busy } = usePress();
  return {
    answer,
    answerFor,
    busy,
    act: (control, action) => {
      setAnswer(null);
      return press(control, async () => {
        const said = await action();
        setAnswer(typeof said === 'string' ? said : null);
        await reload();
      });
    },
  };
}
