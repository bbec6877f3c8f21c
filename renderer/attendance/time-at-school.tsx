import { type ComponentProps, useLayoutEffect, useRef } from 'react';
import { TextField } from '../common/fields';
import { showTime } from './typed-time';

interface TimeAtSchoolProps extends Omit<ComponentProps<typeof TextField>, 'value'> {
  /** `HH:MM`, or empty. */
  time: string | undefined;
  /** What the teacher is typing, or null. */
  typed: string | null;
}

/**
 * A field for a time at which somebody can be at school, so the teacher can leave out AM and PM. The first digit replaces the
 * whole time. `readTypedTime` says what she means.
 */
export function TimeAtSchool({ time, typed, ...props }: TimeAtSchoolProps) {
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new time, such as the next minute, leaves the cursor behind it.
  useLayoutEffect(() => {
    if (typed === null && document.activeElement === field.current) field.current?.select();
  }, [time, typed]);
  return (
    <TextField
      {...props}
      ref={field}
      inline
      className="clock"
      value={typed ?? showTime(time)}
      onMouseDown={(event) => {
        // The browser would put the cursor between the digits, and the first one would not replace the time.
        event.preventDefault();
        event.currentTarget.focus();
        event.currentTarget.select();
      }}
      // After a quick note, she goes on where she was.
      onFocus={typed === null ? ({ currentTarget }) => currentTarget.select() : undefined}
    />
  );
}
