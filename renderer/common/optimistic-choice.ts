import { useCallback, useState } from 'react';

interface Sent<Choices> {
  choice: Partial<Choices>;
  isKept: boolean;
}

/**
 * Holds what the teacher has just chosen, to be shown in place of the stored values until all her choices are saved and
 * loaded again. A refused choice is undone at once. React's `useOptimistic` would undo it only after all others are saved.
 * Until then, React would also hold back every other transition, such as the one in which `ListTable` renders the end of a
 * long table.
 */
export function useOptimisticChoice<Choices extends object>() {
  const [sent, setSent] = useState<readonly Sent<Choices>[]>([]);
  /** `kept` is the promise of `press`. It must not resolve before the stored values are loaded again. */
  const show = useCallback(async (choice: Partial<Choices>, kept: Promise<boolean>) => {
    const made = { choice, isKept: false };
    setSent((others) => [...others, made]);
    const isKept = await kept;
    setSent((all) => {
      const left = all.flatMap((each) => (each !== made ? each : isKept ? { choice, isKept } : []));
      // Values that were loaded after one choice may not include the others yet. So all saved choices are dropped together.
      return left.every((each) => each.isKept) ? [] : left;
    });
  }, []);
  return { justChosen: Object.assign({}, ...sent.map(({ choice }) => choice)) as Partial<Choices>, show };
}
