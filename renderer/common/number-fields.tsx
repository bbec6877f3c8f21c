import { useState } from 'react';
import { TextField, type TextFieldProps } from './fields';

/** The browser counts a number up and down when the wheel turns over it, which she would never notice. */
function heldInTheWheel(field: HTMLInputElement) {
  const onWheel = (event: WheelEvent) => {
    if (document.activeElement === field) event.preventDefault();
  };
  field.addEventListener('wheel', onWheel, { passive: false });
  return () => field.removeEventListener('wheel', onWheel);
}

/** A number in a form, held as it is typed. `min`, `max` and `step` say which numbers it takes. */
export function NumberField(props: Omit<TextFieldProps, 'type' | 'ref'>) {
  return <TextField {...props} type="number" ref={heldInTheWheel} />;
}

/** More than any class pays, and few enough digits to notice a key that was held down. */
const MOST_DOLLARS = 100_000;

/** An amount in dollars, held as it is typed; `dollarsToCents` of `shared/text/money` makes cents of it. */
export function MoneyField(props: Omit<TextFieldProps, 'type' | 'ref' | 'step'>) {
  return <NumberField max={MOST_DOLLARS} {...props} step={0.01} />;
}

interface CountFieldProps extends Omit<TextFieldProps, 'type' | 'ref' | 'value' | 'onChange'> {
  value: number;
  onChange: (value: number) => void;
}

/**
 * A number outside a form that is used as it is typed, and is never less than 1. An emptied field counts
 * as 1 at once, but shows it only when it is left, or the next digit would be typed behind it.
 */
export function CountField({ value, onChange, onBlur, ...attributes }: CountFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <NumberField
      min={1}
      data-kept
      {...attributes}
      value={typed ?? String(value)}
      onChange={(text) => {
        setTyped(text);
        onChange(Math.max(1, Number(text)));
      }}
      onBlur={(event) => {
        setTyped(null);
        onBlur?.(event);
      }}
    />
  );
}
