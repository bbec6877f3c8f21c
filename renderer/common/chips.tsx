import type { ComponentProps, ReactNode } from 'react';

interface Chip<Value extends string> {
  value: Value;
  label: ReactNode;
}

interface ChipsProps<Value extends string> {
  /** For a screen reader. */
  label: string;
  chips: readonly Chip<Value>[];
  /** Which one is on, or null for none. Left out, the chips only act. */
  chosen?: Value | null;
  /** Pressing the one that is on tells of it as well: whether that turns it off is for the screen to say. */
  onPress: (value: Value) => void;
  /** What a press started is still running. */
  busy?: boolean;
  /** What else each chip can do, such as be dragged. */
  also?: (value: Value) => ComponentProps<'button'>;
  /** What stands in the row after the chips. */
  children?: ReactNode;
}

/** Short things to press, side by side. */
export function Chips<Value extends string>({
  label,
  chips,
  chosen,
  onPress,
  busy = false,
  also,
  children,
}: ChipsProps<Value>) {
  return (
    <fieldset className="chips" aria-label={label}>
      {chips.map((chip) => (
        <button
          key={chip.value}
          type="button"
          className="chip"
          aria-pressed={chosen === undefined ? undefined : chosen === chip.value}
          disabled={busy}
          onClick={() => onPress(chip.value)}
          {...also?.(chip.value)}
        >
          {chip.label}
        </button>
      ))}
      {children}
    </fieldset>
  );
}
