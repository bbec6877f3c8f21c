import { type ReactNode, useInsertionEffect, useRef } from 'react';
import { ReasonLineToolbar } from './buttons';
import { focusNear, startTabbingFrom } from './focus';
import { leavePlaceholder, rowsWithoutPlaceholders } from './interactions/row-placeholder';
import type { Moving } from './moving';

interface RecordRowProps {
  about: ReactNode;
  /** The buttons of the row. */
  children?: ReactNode;
  /** A form that is shown in place of the row. */
  instead?: ReactNode;
  /** Shown below the row: what was opened from it. */
  below?: ReactNode;
  /** The attributes from `place` of `useMoving`, if things can be dropped on the row. */
  place?: Partial<ReturnType<Moving<never>['place']>>;
}

/** A row of a list, with its buttons and a line below for their messages. */
export function RecordRow({ about, children, instead, below, place }: RecordRowProps) {
  return (
    <li {...place} className="record" ref={useNeighbourTakesFocus<HTMLLIElement>()}>
      <div hidden={Boolean(instead)} data-once>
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

/**
 * For each row of a list. If the teacher removes a row with the keyboard, the next row gets the focus, so that she does not
 * start again at the top of the window. Its button does not get the focus, because one more Enter would remove that row as
 * well. If she removes a row with the mouse, its space stays for a while (`interactions/row-placeholder`).
 */
export function useNeighbourTakesFocus<Row extends HTMLElement>() {
  const row = useRef<Row>(null);
  // An insertion effect only ends when the row is removed. Other effects also end while `Activity` hides the row.
  useInsertionEffect(
    () => () => {
      const leaving = row.current;
      if (!leaving) return;
      const room = leavePlaceholder(leaving);
      const focused = document.activeElement;
      const leavesFocus = leaving.contains(focused) || focused?.matches('body, :disabled');
      if (!room && !leavesFocus) return;
      const list = leaving.parentElement;
      const before = rowsWithoutPlaceholders(list);
      const around = list?.closest('.record, tr');
      const goOnNearby = focusNear(leaving);
      queueMicrotask(() => {
        const now = rowsWithoutPlaceholders(list);
        const after = before.slice(before.indexOf(leaving)).find((each) => each.isConnected);
        const inItsPlace = after ? now[now.indexOf(after) - 1] : now.at(-1);
        // The new row may be the same thing in another state, such as a slot that is free again.
        const isAgain = inItsPlace && !before.includes(inItsPlace);
        // An empty list shows a message in place of its last row, so that row leaves no space.
        if (isAgain || now.length === 0) room?.remove();
        // A quick note that has opened at the same moment has the focus by now.
        if (!leavesFocus || !document.activeElement?.matches('body, :disabled')) return;
        const next = (isAgain ? inItsPlace : (after ?? inItsPlace)) ?? around;
        // Without scrolling: the teacher may be about to click something that she sees already.
        if (next instanceof HTMLElement) startTabbingFrom(next, { preventScroll: true });
        else goOnNearby();
      });
    },
    [],
  );
  return row;
}
