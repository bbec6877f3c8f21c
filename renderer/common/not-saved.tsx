import { useEffect, useRef, useState } from 'react';
import { ReasonedButton, ReasonLineToolbar } from './buttons';
import type { Next } from './draft';
import { unsentAgain } from './half-typed';
import { Notice } from './notice';

interface RefusedProps {
  next: Next;
  /** What is said of the last press beside it. */
  afterPress: string | null | undefined;
}

/** What was refused while she typed the next one. It stays beside the form until she takes it back or drops it. */
export const Refused = ({ next, afterPress = null }: RefusedProps) =>
  next.refused.map((each) => (
    <NotSaved key={each.id} {...each} hasUnsentWords={next.hasUnsentWords} afterPress={afterPress} />
  ));

interface NotSavedProps extends Omit<Next['refused'][number], 'id'> {
  /** Something else stands in the fields by now. */
  hasUnsentWords: boolean;
  afterPress: string | null;
}

function NotSaved({ words, takeBack, drop, hasUnsentWords, afterPress }: NotSavedProps) {
  // The button says it as well, but only until the next press.
  const [why] = useState(afterPress);
  const place = useRef<HTMLDivElement>(null);
  useEffect(() => {
    place.current?.scrollIntoView({ block: 'nearest' });
  }, []);
  return (
    <div ref={place} data-half-typed>
      <Notice kind="warn">
        <p>
          <b>{words}</b> was not saved. {why}
        </p>
        <ReasonLineToolbar>
          <ReasonedButton
            className="btn in-row"
            reason={hasUnsentWords ? 'Something else stands in the form. Send it or clear it first.' : null}
            waitsForPress
            onClick={() => {
              unsentAgain(place.current);
              takeBack();
            }}
          >
            Put it back into the form
          </ReasonedButton>
          <button type="button" className="btn in-row" onClick={drop}>
            Drop it
          </button>
        </ReasonLineToolbar>
      </Notice>
    </div>
  );
}
