import { type ComponentProps, type RefObject, useEffect, useReducer, useRef } from 'react';

export interface Option<Value extends string = string> {
  value: Value;
  label: string;
  disabled?: boolean;
}

interface DropDownProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange' | 'children' | 'ref'> {
  value: string;
  options: readonly Option[];
  /** The text of an empty first option, for a list in which nothing is chosen yet. */
  choose?: string | undefined;
  onChange: (value: string) => void;
}

/** A drop-down list without a label, such as in a table. `ChoiceField` is the same with a label. */
export function DropDown({ onChange, ...newest }: DropDownProps) {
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
 * Returns the newest props, or the earlier ones while the list is open. The browser takes the chosen option by its position,
 * and a late answer could have put another child there.
 */
function useWhileClosed<T>(list: RefObject<HTMLSelectElement | null>, newest: T): T {
  const shown = useRef(newest);
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  const isOpen = isOpenNow(list.current);
  if (!isOpen) shown.current = newest;
  useEffect(() => {
    if (!isOpen) return;
    // The browser fires no event when a list closes without a choice, so this has to look again and again.
    const looking = setInterval(() => isOpenNow(list.current) || drawAgain(), 50);
    return () => clearInterval(looking);
  }, [isOpen, list]);
  return shown.current;
}

/** Always false in older browsers, which do not know `:open`. */
const isOpenNow = (list: HTMLSelectElement | null) =>
  list !== null && CSS.supports('selector(:open)') && list.matches(':open');
