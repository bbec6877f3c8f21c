import { useLayoutEffect, useRef, useState } from 'react';
import { daysBetween } from '#shared/time';
import { weekdayName } from '#shared/week';
import type { Control } from './field-check';
import { lastHalfTyped, markUntouched } from './half-typed';
import { useToday } from './minute';

/**
 * A date that the teacher did not choose changes at midnight. If the form holds unsaved text at that moment, this returns a
 * hint with both days, until she sends the form or chooses a date. `id` is the id of any field in the form.
 */
export function useDateRolloverHint(id: string, date: string) {
  const today = useToday();
  const last = useRef({ today, date });
  const [begunOn, setBegunOn] = useState<string | null>(null);

  useLayoutEffect(() => {
    const before = last.current;
    // On some screens, `date` is still the old day for a moment after midnight, because they load the new day first. This
    // waits for the new `date`.
    const isBehind = date === before.date && date === before.today;
    if (!isBehind) last.current = { today, date };
    const changed = date !== before.date;
    const movedOn = changed && today !== before.today;
    if (!movedOn && begunOn === null) return;

    const field = document.getElementById(id) as Control | null;
    if (movedOn && field?.value === date) markUntouched(field);
    const form = field?.closest('form, .form');
    const holdsWords = form && lastHalfTyped(form);
    const sheChose = changed && !movedOn;
    if (!holdsWords || sheChose) setBegunOn(null);
    else if (movedOn) setBegunOn(begunOn ?? before.today);
  });

  // No hint if both days are the same again, as when a clock that ran ahead was corrected.
  if (begunOn === null || begunOn === date || !date) return null;
  const [then, now] =
    Math.abs(daysBetween(begunOn, date)) < 7 ? [begunOn, date].map(weekdayName) : [begunOn, date];
  return <span className="reason">{`You began this on ${then}. The date is now ${now}.`}</span>;
}
