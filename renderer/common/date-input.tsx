import { type ComponentProps, useState } from 'react';
import { FIRST_DATE } from './field-check';

const LAST_DATE = '9999-12-31';
const CALENDAR_WIDTH = 32;

/** Whether the field is really empty. Its value is an empty text also while a part of the date is missing. */
const isEmpty = (field: HTMLInputElement) => field.value === '' && !field.validity.badInput;

interface PartsProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string;
  onChange: (value: string) => void;
  isWhole: (typed: string) => boolean;
}

/**
 * A date or time field, in which each part is typed on its own. Calls `onChange` only with a complete value, or with an
 * empty text once the field is cleared.
 */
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
  // If the parts are cleared one by one, the browser only fires an event for the first one. So this is checked on blur.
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
        // Focuses the first part again: if the date is refused, the teacher types a whole new one. The blur also reports a
        // cleared field.
        event.currentTarget.blur();
        event.currentTarget.focus({ preventScroll: true });
      }}
      onBlur={(event) => {
        if (wasCleared(event.currentTarget)) tell('');
        // Outside a form, the last complete date, which the screen still uses, replaces an incomplete one. Inside a form, an
        // incomplete date is reported when the form is sent.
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
        // The calendar icon is inert, so that Tab goes from the year to the next field. A click on the icon is recognized by
        // its position.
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
