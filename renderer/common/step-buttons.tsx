import type { ReactNode } from 'react';
import { ReasonedButton } from './buttons';

interface StepButtonsProps {
  /** The name of one step on the buttons, such as "week". */
  of?: string;
  onStep: (by: -1 | 1) => void;
  /** Why there is no previous step, or null. */
  noneBefore?: string | null;
  onToday?: () => void;
  /** Says what is shown now, such as "Week 3". */
  children?: ReactNode;
}

/** The buttons "Previous", "Today" and "Next", for a row of other controls. */
export function StepButtons({ of, onStep, noneBefore = null, onToday, children }: StepButtonsProps) {
  const unit = of ? ` ${of}` : '';
  return (
    <>
      <ReasonedButton reason={noneBefore} waitsForPress onClick={() => onStep(-1)}>
        {`← Previous${unit}`}
      </ReasonedButton>
      {onToday ? (
        <button type="button" className="btn" onClick={onToday}>
          Today
        </button>
      ) : (
        children
      )}
      <button type="button" className="btn" onClick={() => onStep(1)}>
        {`Next${unit} →`}
      </button>
      {onToday && children}
    </>
  );
}
