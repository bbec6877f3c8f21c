import { weekdayName } from '#shared/week';
import type { SchoolClass } from '../common/classes';
import { useAnswer, useSteady } from '../common/load';
import { Notice } from '../common/notice';
import { registersStillThere, unsavedRegisters } from './unsaved';

interface NotTakenYetProps {
  classes: readonly SchoolClass[];
  /** The register on screen. */
  sectionId: string | undefined;
  date: string;
  onOpen: (sectionId: string, date: string) => void;
}

/** What was typed into another day's register, or another class's, and is not on file. */
export function NotTakenYet({ classes, sectionId, date, onOpen }: NotTakenYetProps) {
  const others = unsavedRegisters().filter((other) => other.sectionId !== sectionId || other.date !== date);
  const there = useSteady(useAnswer(JSON.stringify(others), () => registersStillThere(others)));
  // One that she has opened or taken since is no news.
  const left = there?.filter((other) =>
    others.some(({ sectionId, date }) => sectionId === other.sectionId && date === other.date),
  );
  return left?.map((other) => {
    const className = classes.find(({ id }) => id === other.sectionId)?.name;
    if (!className) return null;
    const day = `${weekdayName(other.date)}, ${other.date}`;
    return (
      <Notice kind="warn" key={`${other.sectionId} ${other.date}`}>
        <b>
          What you marked on {day}
          {classes.length > 1 && ` in ${className}`} is not taken yet.
        </b>{' '}
        <button type="button" className="link" onClick={() => onOpen(other.sectionId, other.date)}>
          Open that register
        </button>
      </Notice>
    );
  });
}
