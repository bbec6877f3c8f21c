import { type KeyboardEvent, useState } from 'react';
import { TextField, type TextFieldProps } from './fields';

interface NumbersTaken {
  min?: number;
  max?: number;
  /** If absent, only whole numbers are allowed. */
  step?: 1 | 0.01 | 'any';
}

interface NumberFieldProps extends NumbersTaken, Omit<TextFieldProps, 'type' | 'ref' | keyof NumbersTaken> {
  /** Says at once if the text is no number. In a form, that is said when the form is sent. */
  outsideForm?: boolean;
}

/**
 * A number in a form. Its value is the text as typed, because the browser's own number field drops a comma: 12,50 would
 * become 1250.
 */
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

/** More than any class pays, but low enough to catch a key that was held down too long. */
const MOST_DOLLARS = 100_000;

/**
 * An amount in dollars. Its value is the text as typed, and `dollarsToCents` of `shared/text/money` converts that to cents.
 */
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
 * A number outside a form, which is used as soon as it is typed. It is at least 1. While the text is no number, the last
 * number stays in use, and on blur the field shows it again.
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
