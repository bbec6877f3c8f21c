import { type ReactNode, useId } from 'react';

interface PickOneProps<Value extends string> {
  label: ReactNode;
  /** The label is for screen readers only: the choices speak for themselves. */
  unseen?: boolean;
  options: readonly { value: Value; label: ReactNode }[];
  value: Value;
  onChange: (value: Value) => void;
}

/** A choice between a few things that are worth reading side by side. */
export function PickOne<Value extends string>({
  label,
  unseen,
  options,
  value,
  onChange,
}: PickOneProps<Value>) {
  const name = useId();
  return (
    <fieldset className="pick-one">
      <legend className={unseen ? 'unseen' : undefined}>{label}</legend>
      {options.map((option) => (
        <label className="tick" key={option.value}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          <span>{option.label}</span>
        </label>
      ))}
    </fieldset>
  );
}
