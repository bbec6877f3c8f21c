import { type ReactNode, useRef, useState } from 'react';
import { RefusalHint } from '../common/buttons';
import { DropDown, type Option } from '../common/drop-down';
import { errorMessage } from '../common/press';

interface SavingChoiceProps {
  label: string;
  value: string;
  /** The text of the option that stands for no choice. */
  none: string;
  options: readonly Option[];
  disabled?: boolean;
  /** Must resolve when the choice is saved and `value` is up to date. */
  save: (value: string) => Promise<unknown>;
  children?: ReactNode;
}

/** A choice in a table that is saved at once. If that is refused, the old value shows again, with the reason. */
export function SavingChoice({ label, value, none, options, disabled, save, children }: SavingChoiceProps) {
  const [chosen, setChosen] = useState<string | null>(null);
  const [refusal, setRefusal] = useState<string | null>(null);
  const newest = useRef(0);

  const choose = async (next: string) => {
    newest.current += 1;
    const turn = newest.current;
    setChosen(next);
    setRefusal(null);
    try {
      await save(next);
    } catch (failure) {
      setRefusal(errorMessage(failure));
    }
    if (turn === newest.current) setChosen(null);
  };
  return (
    <>
      <DropDown
        aria-label={label}
        choose={none}
        value={chosen ?? value}
        options={options}
        disabled={disabled}
        onChange={choose}
      />
      {children}
      <RefusalHint sentence={refusal} />
    </>
  );
}
