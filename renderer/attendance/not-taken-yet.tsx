import { weekdayName } from '#shared/week';
import type { SchoolClass } from '../common/classes';
import { useAnswer, useSteady } from '../common/load';
import { registersStillThere, unsavedRegisters } from './unsaved';

interface NotTakenYetProps {
  classes: readonly SchoolClass[];
  /** The register on screen. */
  sectionId: string | undefined;
  date: string;
  onOpen: (sectionId: string, date: string) => void;
}

/**
 * What was typed into another day's register, or another class's, and is not on file: the oldest, and the next one after it.
 * It has its room in the head from the start, so that no child moves under the mouse when this is known.
 */
export function NotTakenYet({ classes, sectionId, date, onOpen }: NotTakenYetProps) {
  const others = unsavedRegisters().filter((other) => other.sectionId !== sectionId || other.date !== date);
  const there = useSteady(useAnswer(JSON.stringify(others), () => registersStillThere(others)));
  // One that she has opened or taken since is no news.
  const oldest = there?.find((other) =>
    others.some(({ sectionId, date }) => sectionId === other.sectionId && date === other.date),
  );
  const className = classes.find(({ id }) => id === oldest?.sectionId)?.name;
  return (
    <div className="not-taken-yet" role="status">
      {oldest && className && (
        <span className="reason">
          What you marked on {weekdayName(oldest.date)}, {oldest.date}
          {classes.length > 1 && ` in ${className}`} is not taken yet.{' '}
          <button type="button" className="link" onClick={() => onOpen(oldest.sectionId, oldest.date)}>
            Open that register
          </button>
        </span>
      )}
    </div>
  );
}
