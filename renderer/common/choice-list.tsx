import { type ComponentProps, type RefObject, useEffect, useReducer, useRef } from 'react';

export interface Option<Value extends string = string> {
  value: Value;
  label: string;
  disabled?: boolean;
}

interface ChoiceListProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'children' | 'ref'> {
  value: string;
  options: readonly Option[];
  /** An empty first entry with this text, for a choice that starts open. */
  choose?: string | undefined;
  onChange: (value: string) => void;
}

/** A drop-down list that is not one of a form's fields, such as in a table. `ChoiceField` gives it its label. */
export function ChoiceList({ onChange, ...newest }: ChoiceListProps) {
  const list = useRef<HTMLSelectElement>(null);
  const { options, choose, ...attributes } = useWhileClosed(list, newest);
  return (
    <select {...attributes} ref={list} onChange={(event) => onChange(event.target.value)}>
      {choose !== undefined && <option value="">{choose}</option>}
      {options.map(({ value, label, disabled }) => (
        <option key={value} value={value} disabled={disabled}>
          {label}
        </option>
      ))}
    </select>
  );
}

/**
 * An open list stays as it is. The browser takes the entry by its number, and a late answer can have put another child there
 * by then.
 */
function useWhileClosed<T>(list: RefObject<HTMLSelectElement | null>, newest: T): T {
  const shown = useRef(newest);
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  const isOpen = isOpenNow(list.current);
  if (!isOpen) shown.current = newest;
  useEffect(() => {
    if (!isOpen) return;
    // Nothing is heard of a list that closes without a choice.
    const looking = setInterval(() => isOpenNow(list.current) || drawAgain(), 50);
    return () => clearInterval(looking);
  }, [isOpen, list]);
  return shown.current;
}

/** An older browser cannot tell. */
const isOpenNow = (list: HTMLSelectElement | null) =>
  list !== null && CSS.supports('selector(:open)') && list.matches(':open');
