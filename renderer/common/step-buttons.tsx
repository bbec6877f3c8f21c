import type { ReactNode } from 'react';
import { ReasonedButton } from './buttons';

interface StepButtonsProps {
  /** What one step is, where the buttons say it: "week". */
  of?: string;
  onStep: (by: -1 | 1) => void;
  /** Why there is none before this one, or null. */
  noneBefore?: string | null;
  onToday?: () => void;
  /** What is shown now. */
  children?: ReactNode;
}

/** Previous, today, next. They stand in a row of other controls. */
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
