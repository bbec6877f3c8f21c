import { type ComponentProps, useState } from 'react';

const FIRST_DATE = '1900-01-01';
const LAST_DATE = '9999-12-31';
const CALENDAR_WIDTH = 32;

export interface DateInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> {
  /** `YYYY-MM-DD`, or empty. */
  value: string;
  /** Called with complete dates from 1900 on, and with an empty text once the field is cleared. */
  onChange: (date: string) => void;
}

/** A date control without a label of its own. Shows what is typed; half-typed dates stay with it. */
export function DateInput({ value, onChange, onBlur, onClick, ...attributes }: DateInputProps) {
  const [typed, setTyped] = useState(value);
  const [known, setKnown] = useState(value);
  if (value !== known) {
    setKnown(value);
    setTyped(value);
  }

  return (
    <input
      min={FIRST_DATE}
      max={LAST_DATE}
      {...attributes}
      type="date"
      value={typed}
      onChange={(event) => {
        const date = event.target.value;
        setTyped(date);
        // The browser gives an empty text both for a cleared field and for one with a part missing.
        if (date >= FIRST_DATE || (date === '' && !event.target.validity.badInput)) {
          setKnown(date);
          onChange(date);
        }
      }}
      onClick={(event) => {
        // The calendar sign takes no focus, so that Tab leads from the year to the next field.
        const field = event.currentTarget;
        const onSign = event.clientX > field.getBoundingClientRect().right - CALENDAR_WIDTH;
        if (onSign && !field.readOnly) field.showPicker();
        onClick?.(event);
      }}
      onBlur={(event) => {
        // What stands in the field is what the screen works with.
        if (known !== '') setTyped(known);
        onBlur?.(event);
      }}
    />
  );
}
