import { type ComponentProps, type ReactNode, useId } from 'react';
import { useFaultOf } from './checked-form';
import { ChoiceList, type Option } from './choice-list';
import { DateInput } from './date-input';
import { type Asked, asAttributes } from './field-check';
import { useMovedOn } from './moved-on';

interface Labelled extends Asked {
  id: string;
  label: ReactNode;
  /** Stands under the control; several hints are several paragraphs. */
  hint?: ReactNode | readonly ReactNode[];
  /** What is wrong with what was typed, or null. The form around it says by itself what `Asked` covers. */
  wrong?: string | null;
  /** Label before the control, for the head of a screen and for rows. */
  inline?: boolean;
}

/** What a labelled control needs of its frame: which texts describe it, what it asks, whether it is wrong. */
interface Described extends ReturnType<typeof asAttributes> {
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
  ...asked
}: Labelled & { control: (described: Described) => ReactNode }) {
  const hints = hint === undefined ? [] : Array.isArray(hint) ? hint : [hint];
  const found = useFaultOf(id);
  const fault = found ?? wrong;
  const describing = [
    ...hints.map((_, index) => `${id}-hint-${index}`),
    ...(fault === null ? [] : [`${id}-wrong`]),
  ];
  return (
    <div className={inline ? 'pick' : 'field'}>
      <label htmlFor={id}>{label}</label>
      {control({
        ...asAttributes(asked),
        id,
        'aria-describedby': describing.join(' ') || undefined,
        'aria-invalid': fault === null ? undefined : true,
      })}
      {hints.map((text, index) => (
        <p className="hint" id={`${id}-hint-${index}`} key={describing[index]}>
          {text}
        </p>
      ))}
      {fault !== null && (
        <p className="wrong" id={`${id}-wrong`} role={found && 'alert'}>
          {fault}
        </p>
      )}
    </div>
  );
}

/** Sorts the properties of a labelled control into those of its frame and those of the control itself. */
export function apart<Props extends Labelled>({
  id,
  label,
  hint,
  wrong,
  inline,
  required,
  longest,
  after,
  notBefore,
  fault,
  ...attributes
}: Props) {
  const frame = { id, label, hint, wrong, inline, required, longest, after, notBefore, fault };
  return [frame, attributes] as const;
}

type Passed<Tag extends 'input' | 'select'> = Omit<
  ComponentProps<Tag>,
  'id' | 'value' | 'onChange' | 'children' | 'required'
>;

export interface TextFieldProps extends Labelled, Passed<'input'> {
  value: string;
  onChange: (value: string) => void;
}

export function TextField({ value, onChange, ...props }: TextFieldProps) {
  const [frame, attributes] = apart(props);
  return (
    <Field
      {...frame}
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

interface LongTextFieldProps extends Labelled {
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
  value,
  options,
  choose,
  onChange,
  ...props
}: ChoiceFieldProps<Value>) {
  const [frame, attributes] = apart(props);
  return (
    <Field
      {...frame}
      control={(described) => (
        <ChoiceList
          {...attributes}
          {...described}
          {...{ value, options, choose }}
          onChange={(chosen) => onChange(chosen as Value)}
        />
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
export function DateField({ value, onChange, ...props }: DateFieldProps) {
  const [{ hint = [], ...frame }, attributes] = apart(props);
  const movedOn = useMovedOn(frame.id, value);
  return (
    <Field
      {...frame}
      hint={movedOn ? [hint, movedOn].flat() : hint}
      control={(described) => <DateInput {...attributes} {...described} value={value} onChange={onChange} />}
    />
  );
}
