import { type ComponentProps, type ReactNode, useId } from 'react';
import { DateInput } from './date-input';

interface Labelled {
  id: string;
  label: ReactNode;
  /** Stands under the control; several hints are several paragraphs. */
  hint?: ReactNode | readonly ReactNode[];
  /** What is wrong with what was typed, or null. */
  wrong?: string | null;
  /** Label before the control, for the head of a screen and for rows. */
  inline?: boolean;
}

/** What a labelled control needs of its frame: which texts describe it, and whether it is wrong. */
interface Described {
  id: string;
  'aria-describedby': string | undefined;
  'aria-invalid': true | undefined;
}

/** Label above, control, then hints, then what is wrong. */
export function Field({
  id,
  label,
  hint,
  wrong = null,
  inline = false,
  control,
}: Labelled & { control: (described: Described) => ReactNode }) {
  const hints = hint === undefined ? [] : Array.isArray(hint) ? hint : [hint];
  const describing = [
    ...hints.map((_, index) => `${id}-hint-${index}`),
    ...(wrong === null ? [] : [`${id}-wrong`]),
  ];
  return (
    <div className={inline ? 'pick' : 'field'}>
      <label htmlFor={id}>{label}</label>
      {control({
        id,
        'aria-describedby': describing.join(' ') || undefined,
        'aria-invalid': wrong === null ? undefined : true,
      })}
      {hints.map((text, index) => (
        <p className="hint" id={`${id}-hint-${index}`} key={describing[index]}>
          {text}
        </p>
      ))}
      {wrong !== null && (
        <p className="wrong" id={`${id}-wrong`}>
          {wrong}
        </p>
      )}
    </div>
  );
}

type Passed<Tag extends 'input' | 'select'> = Omit<
  ComponentProps<Tag>,
  'id' | 'value' | 'onChange' | 'children'
>;

export interface TextFieldProps extends Labelled, Passed<'input'> {
  value: string;
  onChange: (value: string) => void;
}

export function TextField({
  id,
  label,
  hint,
  wrong,
  inline,
  value,
  onChange,
  ...attributes
}: TextFieldProps) {
  return (
    <Field
      {...{ id, label, hint, wrong, inline }}
      control={(described) => (
        <input
          {...attributes}
          {...described}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    />
  );
}

export interface LongTextFieldProps extends Labelled {
  value: string;
  onChange: (value: string) => void;
  rows?: number;
}

export function LongTextField({ value, onChange, rows = 3, ...labelled }: LongTextFieldProps) {
  return (
    <Field
      {...labelled}
      control={(described) => (
        <textarea
          {...described}
          rows={rows}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    />
  );
}

export interface Option<Value extends string = string> {
  value: Value;
  label: string;
}

/** The empty first entry of most choices. */
export const CHOOSE = '— choose —';

/** Stored words that are shown as they are. */
export const wordOptions = <Word extends string>(words: readonly Word[]): Option<Word>[] =>
  words.map((word) => ({ value: word, label: word }));

export interface ChoiceFieldProps<Value extends string> extends Labelled, Passed<'select'> {
  value: Value | '';
  options: readonly Option<Value>[];
  /** An empty first entry with this text, for a choice that starts open. */
  choose?: string;
  onChange: (value: Value) => void;
}

export function ChoiceField<Value extends string>({
  id,
  label,
  hint,
  wrong,
  inline,
  value,
  options,
  choose,
  onChange,
  ...attributes
}: ChoiceFieldProps<Value>) {
  return (
    <Field
      {...{ id, label, hint, wrong, inline }}
      control={(described) => (
        <select
          {...attributes}
          {...described}
          value={value}
          onChange={(event) => onChange(event.target.value as Value)}
        >
          {choose !== undefined && <option value="">{choose}</option>}
          {options.map((option) => (
            <option key={option.value} value={option.value}>
              {option.label}
            </option>
          ))}
        </select>
      )}
    />
  );
}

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

export function CheckField({
  label,
  checked,
  onChange,
  id,
}: {
  label: ReactNode;
  checked: boolean;
  onChange: (checked: boolean) => void;
  id?: string;
}) {
  return (
    <label className="tick">
      <input id={id} type="checkbox" checked={checked} onChange={(event) => onChange(event.target.checked)} />
      <span>{label}</span>
    </label>
  );
}

export interface DateFieldProps extends Labelled, Passed<'input'> {
  /** `YYYY-MM-DD`, or empty. */
  value: string;
  /** Called with complete dates from 1900 on, and with an empty text once the field is cleared. */
  onChange: (date: string) => void;
}

/** Shows what is typed and keeps half-typed dates, such as the year 0002, to itself. */
export function DateField({
  id,
  label,
  hint,
  wrong,
  inline,
  value,
  onChange,
  ...attributes
}: DateFieldProps) {
  return (
    <Field
      {...{ id, label, hint, wrong, inline }}
      control={(described) => <DateInput {...attributes} {...described} value={value} onChange={onChange} />}
    />
  );
}
