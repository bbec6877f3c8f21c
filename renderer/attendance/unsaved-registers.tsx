import { useState } from 'react';
import { joinWithAnd } from '#shared/text/sentence';
import { useAskBeforeClosing } from '../common/closing';
import { FocusInside } from '../common/focus-inside';
import { useFrame } from '../common/frame';
import { LeaveCheck } from '../common/leave-check';
import { unsavedDates } from './unsaved';

/** Marks wait for their register on every screen, but not beyond the program: it asks before it closes. */
export function UnsavedRegisters() {
  const { goTo } = useFrame();
  const [dates, setDates] = useState<string[]>([]);
  const isAsking = dates.length > 0;
  const closing = useAskBeforeClosing(() => {
    const left = unsavedDates();
    if (isAsking || left.length === 0) return false;
    setDates(left);
    return true;
  });
  if (!isAsking) return null;
  return (
    <div className="scrim">
      <FocusInside className="panel" role="dialog" aria-modal="true" aria-label="Before Orvane closes">
        <LeaveCheck
          title="Close without saving the register?"
          detail={`What you marked for ${joinWithAnd(dates)} goes with it.`}
          leaveLabel="Close Orvane"
          onKeep={() => {
            closing.stay();
            setDates([]);
            goTo('attendance');
          }}
          onLeave={closing.goOn}
        />
      </FocusInside>
    </div>
  );
}
