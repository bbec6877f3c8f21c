import { useEffect, useRef } from 'react';

/**
 * For whoever is picked up, the first free time still to come comes into view, unless there is one already. Such times
 * carry `data-to-come`; the box around them gets the reference.
 */
export function useFreeTimeInView(isPickedUp: boolean) {
  const days = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isPickedUp) return;
    const times = [...(days.current?.querySelectorAll('[data-to-come]') ?? [])];
    const isInView = (time: Element) => {
      const { top, bottom } = time.getBoundingClientRect();
      return top >= 0 && bottom <= innerHeight;
    };
    if (!times.some(isInView)) times[0]?.scrollIntoView({ block: 'nearest' });
  }, [isPickedUp]);
  return days;
}
