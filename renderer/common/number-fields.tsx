import { type KeyboardEvent, useState } from 'react';
import { TextField, type TextFieldProps } from './fields';

interface NumbersTaken {
  min?: number;
  max?: number;
  /** Whole numbers, unless it says otherwise. */
  step?: 1 | 0.01 | 'any';
}

interface NumberFieldProps extends NumbersTaken, Omit<TextFieldProps, 'type' | 'ref' | keyof NumbersTaken> {
  /** Outside a form nobody would say later that a text is no number. */
  outsideForm?: boolean;
}

/** A number in a form, held as it is typed: a number field of the browser swallows a comma, and 12,50 becomes 1250. */
export function NumberField({ min, max, step = 1, outsideForm, ...props }: NumberFieldProps) {
  const { value, required, fault } = props;
  const unreadable = isNumber(value) || value.trim() === '' ? null : exampleFor(step);
  return (
    <TextField
      {...props}
      inputMode="decimal"
      required={required === true ? 'Type a number.' : required}
      fault={unreadable ?? numberFault(value, { min, max, step }) ?? fault}
      {...(outsideForm && { wrong: unreadable })}
    />
  );
}

const isNumber = (typed: string) => /^-?(\d+\.?\d*|\.\d+)$/.test(typed.trim());

const exampleFor = (step: NumbersTaken['step']) =>
  step === 1 ? 'Type a whole number, such as 12.' : 'Type an amount with a point, such as 12.50.';

function numberFault(typed: string, { min = -Infinity, max = Infinity, step }: NumbersTaken): string | null {
  if (typed.trim() === '') return null;
  const number = Number(typed);
  if (step === 0.01 && /\.\d{2,}[1-9]/.test(typed)) return 'There is room for 2 digits after the point.';
  if (min <= number && number <= max && (step !== 1 || Number.isInteger(number))) return null;
  const least = Number.isFinite(min);
  const most = Number.isFinite(max);
  const range =
    least && most ? ` from ${min} to ${max}` : least ? `, ${min} or more` : most ? `, ${max} or less` : '';
  return `Type a ${step === 1 ? 'whole number' : 'number'}${range}.`;
}

/** More than any class pays, and few enough digits to notice a key that was held down. */
const MOST_DOLLARS = 100_000;

/** An amount in dollars, held as it is typed; `dollarsToCents` of `shared/text/money` makes cents of it. */
export function MoneyField(props: Omit<NumberFieldProps, 'step'>) {
  return <NumberField min={-MOST_DOLLARS} max={MOST_DOLLARS} {...props} step={0.01} />;
}

interface CountFieldProps extends Omit<NumberFieldProps, 'value' | 'onChange' | 'min' | 'outsideForm'> {
  value: number;
  onChange: (value: number) => void;
}

const STEPS = new Map([
  ['ArrowUp', 1],
  ['ArrowDown', -1],
]);

/**
 * A number outside a form that is used as it is typed, and is never less than 1. While the text is none, the last
 * number counts, and the field shows it again when it is left.
 */
export function CountField({ value, onChange, onBlur, ...attributes }: CountFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const count = (event: KeyboardEvent) => {
    const by = STEPS.get(event.key);
    if (by === undefined) return;
    event.preventDefault();
    setTyped(null);
    onChange(Math.min(Math.max(1, Math.trunc(value) + by), attributes.max ?? Infinity));
  };
  return (
    <NumberField
      data-kept
      {...attributes}
      min={1}
      outsideForm
      value={typed ?? String(value)}
      onChange={(text) => {
        setTyped(text);
        if (isNumber(text)) onChange(Math.max(1, Number(text)));
      }}
      onKeyDown={count}
      onBlur={(event) => {
        setTyped(null);
        onBlur?.(event);
      }}
    />
  );
}
