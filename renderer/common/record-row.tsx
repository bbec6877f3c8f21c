import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { ReasonLineToolbar } from './buttons';
import { focusNear } from './focus';
import type { Moving } from './moving';

interface RecordRowProps {
  about: ReactNode;
  /** Its buttons. */
  children?: ReactNode;
  /** A form that stands in the place of the row for a while. */
  instead?: ReactNode;
  /** What was opened from it and is looked at together with it. */
  below?: ReactNode;
  /** What makes a place of it, where things can be dropped. */
  place?: Partial<ReturnType<Moving<never>['place']>>;
}

/** A row of a list: what it is about, its buttons, and under them whatever they have to say. */
export function RecordRow({ about, children, instead, below, place }: RecordRowProps) {
  return (
    <li {...place} className="record" ref={useNeighbourTakesFocus<HTMLLIElement>()}>
      <div hidden={Boolean(instead)} {...oncePerPress}>
        <ReasonLineToolbar className="record-line">
          <div>{about}</div>
          {children && <div className="record-buttons">{children}</div>}
        </ReasonLineToolbar>
      </div>
      {instead}
      {below}
    </li>
  );
}

const isOnButton = ({ target }: MouseEvent | KeyboardEvent) => (target as Element).closest('button') !== null;

/**
 * For a row that its own buttons can take away, or a button that goes one step further with every press. The next row's
 * button then lies under the pointer and has the focus: it must not hear the second click of two, nor a key that is still
 * held down.
 */
export const oncePerPress = {
  onClickCapture: (event: MouseEvent) => {
    if (event.detail > 1 && isOnButton(event)) event.stopPropagation();
  },
  onKeyDownCapture: (event: KeyboardEvent) => {
    if (event.repeat && event.key === 'Enter' && isOnButton(event)) event.preventDefault();
  },
};

/** For the rows of a list: whoever removes one with the keyboard goes on beside it, not at the top of the window. */
export function useNeighbourTakesFocus<Row extends HTMLElement>() {
  const row = useRef<Row>(null);
  useLayoutEffect(() => {
    const leaving = row.current;
    return () => {
      const focused = document.activeElement;
      const elsewhere = focused !== document.body && !focused?.matches(':disabled');
      if (elsewhere && !leaving?.contains(focused)) return;
      const list = leaving?.parentElement;
      const [before, after] = [leaving?.previousElementSibling, leaving?.nextElementSibling];
      const goOnNearby = focusNear(leaving);
      queueMicrotask(() => {
        // It may only be out of sight, under what was opened from it.
        if (leaving?.isConnected) return;
        // What stands there now may be the same thing in another state, such as a slot that is free again.
        const inItsPlace = after ? after.previousElementSibling : list?.lastElementChild;
        const next = inItsPlace === before ? (after ?? before) : inItsPlace;
        const button = next?.querySelector('button');
        if (button) button.focus();
        else goOnNearby();
      });
    };
  }, []);
  return row;
}
