import { useEffect, useRef } from 'react';

/**
 * When the teacher picks up a family's name, scrolls to the first free time that is still to come, unless such a time is in
 * view already. These times have the attribute `data-to-come`. The returned ref belongs to the element around them.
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
