import type { ReactNode } from 'react';
import { useBorrowedFocus } from './focus';

interface SubPageHeadProps {
  /** Where the way back leads, as the button says it after its arrow: "All forms". */
  back: string;
  onBack: () => void;
  title: ReactNode;
  /** What stands beside the title. */
  children?: ReactNode;
}

/**
 * The head of what was opened from a list and stands in its place. It has the focus at first; on the way
 * back, the control that opened it has it again, if that has an id.
 */
export function SubPageHead({ back, onBack, title, children }: SubPageHeadProps) {
  useBorrowedFocus('way-back');
  return (
    <header className="sub-page-head">
      <button type="button" className="link" id="way-back" onClick={onBack}>
        {`← ${back}`}
      </button>
      <div className="screen-head">
        <h1>{title}</h1>
        {children}
      </div>
    </header>
  );
}
