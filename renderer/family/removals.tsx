import type { Consequence } from '#shared/family/replies';
import type { Ask } from '../common/ask-panel';
import { ReasonedButton } from '../common/buttons';
import { usePress } from '../common/press';

/** Something that can be removed from the tab. The teacher first sees what that changes, and then has to give a reason. */
export interface Removal {
  /** Such as "Remove Rosa Weiss". */
  title: string;
  consequence: () => Pick<Consequence, 'keeps' | 'changes'> | Promise<Pick<Consequence, 'keeps' | 'changes'>>;
  /** The limit that main sets for the length of the reason. */
  reason: { longest?: number };
  run: (reason: string) => Promise<unknown>;
}

export interface Removals {
  remove: (removal: Removal) => void;
  answerFor: (title: string) => string | null;
}

export function useRemovals(ask: Ask): Removals {
  const { press, answerFor } = usePress();
  const remove = ({ title, consequence, reason, run }: Removal) => {
    const effect = consequence();
    const isLate = effect instanceof Promise;
    // Opens the panel at once, even if the consequence has to be looked up first. The teacher may already be typing the
    // reason, and without the panel her text would be lost.
    ask({
      aria: 'Before this removal',
      title,
      ...(isLate ? { lookUp: effect } : effect),
      fields: [{ id: 'removal-why', label: 'Why?', longest: reason.longest }],
      missing: 'This needs a reason — it is what the record says later.',
      confirm: 'Go ahead',
      run: (typed) => run(typed['removal-why'].trim()),
    });
    if (isLate) void press(title, () => effect);
  };
  return { remove, answerFor };
}

interface RemoveButtonProps extends Removals {
  removal: Removal;
  /** The button's name for screen readers. If absent, the title. */
  spoken?: string;
  className?: string;
  children?: string;
}

export function RemoveButton({
  removal,
  remove,
  answerFor,
  spoken = `${removal.title}…`,
  className = 'link',
  children = 'remove…',
}: RemoveButtonProps) {
  return (
    <ReasonedButton
      className={className}
      aria-label={spoken}
      reason={null}
      afterPress={answerFor(removal.title)}
      onClick={() => remove(removal)}
    >
      {children}
    </ReasonedButton>
  );
}
