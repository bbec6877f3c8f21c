import { useEffect, useRef, useState } from 'react';
import { ReasonedButton, ReasonLineToolbar } from './buttons';
import type { Next } from './draft';
import { markUnsent } from './half-typed';
import { Notice } from './notice';

interface RefusedProps {
  next: Next;
  /** The message that answers the last press in the form. */
  afterPress: string | null | undefined;
}

/**
 * Shows the entries that were refused after the teacher had begun the next one. Each one stays in the form until she puts it
 * back into the fields or drops it.
 */
export const Refused = ({ next, afterPress = null }: RefusedProps) =>
  next.refused.map((each) => (
    <NotSaved key={each.id} {...each} hasUnsentWords={next.hasUnsentWords} afterPress={afterPress} />
  ));

interface NotSavedProps extends Omit<Next['refused'][number], 'id'> {
  /** Whether the fields hold another entry by now. */
  hasUnsentWords: boolean;
  afterPress: string | null;
}

function NotSaved({ words, takeBack, drop, hasUnsentWords, afterPress }: NotSavedProps) {
  // Keeps the reason for the refusal. The button shows it too, but only until the next press.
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
              markUnsent(place.current);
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
