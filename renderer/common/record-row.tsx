import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { ReasonLineToolbar } from './buttons';

interface RecordRowProps {
  about: ReactNode;
  /** Its buttons. */
  children?: ReactNode;
  /** A form that stands in the place of the row for a while. */
  instead?: ReactNode;
}

/** A row of a list: what it is about, its buttons, and under them whatever they have to say. */
export function RecordRow({ about, children, instead }: RecordRowProps) {
  return (
    <li className="record" ref={useNeighbourTakesFocus()}>
      <div hidden={Boolean(instead)}>
        <ReasonLineToolbar className="record-line">
          <div>{about}</div>
          {children && <div className="record-buttons">{children}</div>}
        </ReasonLineToolbar>
      </div>
      {instead}
    </li>
  );
}

/** Whoever removes a row with the keyboard goes on beside it, not at the top of the window. */
function useNeighbourTakesFocus() {
  const row = useRef<HTMLLIElement>(null);
  useLayoutEffect(() => {
    const leaving = row.current;
    return () => {
      const focused = document.activeElement;
      const elsewhere = focused !== document.body && !focused?.matches(':disabled');
      if (elsewhere && !leaving?.contains(focused)) return;
      const neighbour = leaving?.nextElementSibling ?? leaving?.previousElementSibling;
      neighbour?.querySelector('button')?.focus();
    };
  }, []);
  return row;
}
