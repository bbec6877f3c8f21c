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
    <li className="record" ref={useNeighbourTakesFocus<HTMLLIElement>()}>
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

/** For the rows of a list: whoever removes one with the keyboard goes on beside it, not at the top of the window. */
export function useNeighbourTakesFocus<Row extends HTMLElement>() {
  const row = useRef<Row>(null);
  useLayoutEffect(() => {
    const leaving = row.current;
    return () => {
      const focused = document.activeElement;
      const elsewhere = focused !== document.body && !focused?.matches(':disabled');
      if (elsewhere && !leaving?.contains(focused)) return;
      const neighbour = leaving?.nextElementSibling ?? leaving?.previousElementSibling;
      queueMicrotask(() => {
        // It may only be out of sight, under what was opened from it.
        if (!leaving?.isConnected) neighbour?.querySelector('button')?.focus();
      });
    };
  }, []);
  return row;
}
