import type { ReactNode } from 'react';
import { ReasonedButton, type ReasonedButtonProps } from './buttons';

interface ChipsProps<Value extends string> {
  /** For a screen reader. */
  label: string;
  chips: readonly { value: Value; label: ReactNode }[];
  /** The chip that is on, or null if none is. If absent, the chips are plain buttons. */
  chosen?: Value | null;
  /** Also called for the chip that is on. The screen decides whether that turns the chip off. */
  onPress: (value: Value) => void;
  /** Whether the action of a press is still running. All chips are disabled meanwhile. */
  busy?: boolean;
  /** Returns further props for a chip, such as its `afterPress`. */
  also?: (value: Value) => Partial<ReasonedButtonProps>;
  /** Shown in the same row, after the chips. */
  children?: ReactNode;
}

/** Short buttons side by side, one of which may be on. */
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
