import { ColdCallFree } from './cold-call-free';
import { LevelTags } from './level-tags';
import { Pairs } from './pairs';
import type { ClassInView } from './view';

/** The lasting rules of a class, which the group maker, the seating and the fair picker follow. */
export function GroupSettings({ onSpared, ...view }: ClassInView & { onSpared: () => Promise<void> }) {
  return (
    <div className="stack" inert={view.behind}>
      <Pairs {...view} />
      <LevelTags {...view} />
      <ColdCallFree {...view} onSpared={onSpared} />
    </div>
  );
}
