import type { ImportPlan } from './plan';
import {
  EVERY_CLASS_LEFT,
  NOTHING_CHANGES,
  NOTHING_IN_FILE,
  NOTHING_TO_WRITE,
  stillWaiting,
} from './sentences';

/** Returns undefined if the file can be imported. The screen shows the reason, and the main process refuses with it. */
export function whyNotYet(plan: ImportPlan): string | undefined {
  return (
    stillWaiting([...plan.blocking, ...plan.waiting]) ?? (plan.nothingToDo ? whyNothingToDo(plan) : undefined)
  );
}

export function whyNothingToDo({ classes, nothingInFile }: ImportPlan): string {
  for (const { outcome } of classes) if (outcome.kind === 'cannot') return outcome.sentence;
  if (nothingInFile) return NOTHING_IN_FILE;

  const tied = classes.filter(({ outcome }) => outcome.kind === 'tied');
  if (tied.length === 0) return EVERY_CLASS_LEFT;
  const everyScoreIsThere = tied.every(({ exams }) =>
    exams.every(({ results }) =>
      results.every(({ verdict, outcome }) => verdict.kind !== 'whole' || outcome.kind === 'unchanged'),
    ),
  );
  return everyScoreIsThere ? NOTHING_TO_WRITE : NOTHING_CHANGES;
}
