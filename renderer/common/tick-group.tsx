import type { ReactNode } from 'react';
import { CheckField } from './fields';

interface TickGroupProps<Value extends string> {
  /** The id of its first box, which a refusal can lead to. */
  id?: string;
  label: ReactNode;
  options: readonly { value: Value; label: ReactNode }[];
  /** The ticked ones, in the order they were ticked. */
  value: readonly Value[];
  /** Told of all that are ticked now, and of the one that was just pressed. */
  onChange: (ticked: Value[], pressed: Value) => void;
}

/** Any number of a few things. */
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
