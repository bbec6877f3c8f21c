import type { ReactNode } from 'react';
import { ReasonedButton, type ReasonedButtonProps } from './buttons';

interface ChipsProps<Value extends string> {
  /** For a screen reader. */
  label: string;
  chips: readonly { value: Value; label: ReactNode }[];
  /** Which one is on, or null for none. Left out, the chips only act. */
  chosen?: Value | null;
  /** Pressing the one that is on tells of it as well: whether that turns it off is for the screen to say. */
  onPress: (value: Value) => void;
  /** What a press started is still running. */
  busy?: boolean;
  /** What else a chip has, such as its answer, or what lets it be dragged. */
  also?: (value: Value) => Partial<ReasonedButtonProps>;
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
        <ReasonedButton
          key={chip.value}
          className="chip"
          reason={null}
          busy={busy}
          aria-pressed={chosen === undefined ? undefined : chosen === chip.value}
          onClick={() => onPress(chip.value)}
          {...also?.(chip.value)}
        >
          {chip.label}
        </ReasonedButton>
      ))}
      {children}
    </fieldset>
  );
}
