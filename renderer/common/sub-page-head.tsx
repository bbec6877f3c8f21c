import type { ReactNode } from 'react';
import { useBorrowedFocus } from './focus';

interface SubPageHeadProps {
  /** The text of the back button after its arrow, such as "All forms". */
  back: string;
  onBack: () => void;
  title: ReactNode;
  /** Shown beside the title. */
  children?: ReactNode;
}

/**
 * The head of a page that was opened from a list and replaces it. The back button gets the focus at first. When the page
 * closes, the focus returns to the control that opened it. If that control is rendered anew, it needs an id for this.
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
