import { type ComponentProps, useState } from 'react';
import { FIRST_DATE } from './field-check';

const LAST_DATE = '9999-12-31';
const CALENDAR_WIDTH = 32;

/** The browser gives an empty text both for a cleared field and for one with a part missing. */
const isEmpty = (field: HTMLInputElement) => field.value === '' && !field.validity.badInput;

interface PartsProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  isWhole: (typed: string) => boolean;
}

/** A control that is typed part by part. Shows what is typed; what is half typed stays with it. */
function InputInParts({ value, onChange, isWhole, onBlur, onKeyDown, ...attributes }: PartsProps) {
  const [typed, setTyped] = useState(value);
  const [known, setKnown] = useState(value);
  if (value !== known) {
    setKnown(value);
    setTyped(value);
  }
  const tell = (whole: string) => {
    setKnown(whole);
    onChange(whole);
  };
  // When it is emptied part by part, the browser only speaks of the first one.
  const wasCleared = (field: HTMLInputElement) => known !== '' && isEmpty(field);

  return (
    <input
      {...attributes}
      value={typed}
      onChange={(event) => {
        const now = event.target.value;
        setTyped(now);
        if (isWhole(now) || isEmpty(event.target)) tell(now);
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        if (event.key !== 'Enter') return;
        // It goes on at its first part: if the date is refused, she types a whole new one. Leaving tells that it was emptied.
        event.currentTarget.blur();
        event.currentTarget.focus({ preventScroll: true });
      }}
      onBlur={(event) => {
        if (wasCleared(event.currentTarget)) tell('');
        // What stands in the field is what the screen works with. A form asks for the rest when it is sent.
        else if (known !== '' && !event.currentTarget.form) setTyped(known);
        onBlur?.(event);
      }}
    />
  );
}

interface DateInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> {
  /** `YYYY-MM-DD`, or empty. */
  value: string;
  /** Called with complete dates from 1900 on, and with an empty text once the field is cleared. */
  onChange: (date: string) => void;
}

/** A date control without a label of its own. */
export function DateInput({ onClick, ...attributes }: DateInputProps) {
  return (
    <InputInParts
      min={FIRST_DATE}
      max={LAST_DATE}
      {...attributes}
      type="date"
      isWhole={(typed) => typed >= FIRST_DATE}
      onClick={(event) => {
        // The calendar sign takes no focus, so that Tab leads from the year to the next field.
        const field = event.currentTarget;
        const onSign = event.clientX > field.getBoundingClientRect().right - CALENDAR_WIDTH;
        if (onSign && !field.readOnly) field.showPicker();
        onClick?.(event);
      }}
    />
  );
}

interface TimeInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange'> {
  /** `HH:MM`, or empty. */
  value: string;
  /** Called with complete times, and with an empty text once the field is cleared. */
  onChange: (time: string) => void;
}

/** A time control without a label of its own. */
export function TimeInput(props: TimeInputProps) {
  return <InputInParts {...props} type="time" isWhole={(typed) => typed !== ''} />;
}
