import type { ReactNode } from 'react';
import { CheckField } from './fields';

interface TickGroupProps<Value extends string> {
  /** The id of the first check box, so that a refusal can focus it. */
  id?: string;
  label: ReactNode;
  options: readonly { value: Value; label: ReactNode }[];
  /** The ticked options, in the order in which they were ticked. */
  value: readonly Value[];
  /** Called with all options that are ticked now, and the one that was just pressed. */
  onChange: (ticked: Value[], pressed: Value) => void;
}

/** Check boxes, for choosing any number of options. */
export function TickGroup<Value extends string>({
  id,
  label,
  options,
  value,
  onChange,
}: TickGroupProps<Value>) {
  return (
    <fieldset className="pick-one tick-group">
      <legend>{label}</legend>
      {options.map((option, index) => (
        <CheckField
          key={option.value}
          {...(index === 0 && id ? { id } : {})}
          label={option.label}
          checked={value.includes(option.value)}
          onChange={(ticked) => {
            const others = value.filter((each) => each !== option.value);
            onChange(ticked ? [...others, option.value] : others, option.value);
          }}
        />
      ))}
    </fieldset>
  );
}
