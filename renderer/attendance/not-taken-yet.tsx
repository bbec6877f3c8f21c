import { weekdayName } from '#shared/week';
import type { SchoolClass } from '../common/classes';
import { useAnswer, useKeepPreviousData } from '../common/load';
import { registersStillThere, unsavedRegisters } from './unsaved';

interface NotTakenYetProps {
  classes: readonly SchoolClass[];
  /** The class of the register on screen. `date` is its day. */
  sectionId: string | undefined;
  date: string;
  onOpen: (sectionId: string, date: string) => void;
}

/**
 * Names the oldest register with unsaved marks, other than the one on screen, and links to it. Once that is opened or taken,
 * names the next one. The space for this text is always there, so that no child moves under the mouse when it appears.
 */
export function NotTakenYet({ classes, sectionId, date, onOpen }: NotTakenYetProps) {
  const others = unsavedRegisters().filter((other) => other.sectionId !== sectionId || other.date !== date);
  const there = useKeepPreviousData(useAnswer(JSON.stringify(others), () => registersStillThere(others)));
  // `there` can be out of date: leaves out a register that the teacher has opened or taken since.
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
