import { type ComponentProps, type ReactNode, useId } from 'react';
import { useFaultOf } from './checked-form';
import { DateInput } from './date-input';
import { useDateRolloverHint } from './date-rollover-hint';
import { DropDown, type Option } from './drop-down';
import { type Asked, asAttributes } from './field-check';

interface Labelled extends Asked {
  id: string;
  label: ReactNode;
  /** Shown under the control. Several hints are shown as several paragraphs. */
  hint?: ReactNode | readonly ReactNode[];
  /**
   * A message about a wrong value, or null. Not needed for the checks in `Asked`: the form around the field shows their
   * messages.
   */
  wrong?: string | null;
  /** Puts the label before the control instead of above it, for the head of a screen and for rows. */
  inline?: boolean;
}

/**
 * The attributes that `Field` passes to its control: the checks, the texts that describe the control, and whether it is
 * wrong.
 */
interface Described extends ReturnType<typeof asAttributes> {
  id: string;
  'aria-describedby': string | undefined;
  'aria-invalid': true | undefined;
}

/** Frames any control: with a label, hints, and a message if the value is wrong. */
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

/** Splits the props of a field into those of `Field` and those of the control itself. */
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

/** The text of the empty first option in most drop-down lists. */
export const CHOOSE = '— choose —';

/** Returns options for words that are shown as they are stored. */
export const wordOptions = <Word extends string>(words: readonly Word[]): Option<Word>[] =>
  words.map((word) => ({ value: word, label: word }));

export interface ChoiceFieldProps<Value extends string> extends Labelled, Passed<'select'> {
  value: Value | '';
  options: readonly Option<Value>[];
  /** The text of an empty first option, for a list in which nothing is chosen yet. */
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
        <DropDown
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
  /** Hides the label from everyone but screen readers, if the options need no explanation. */
  unseen?: boolean;
  options: readonly { value: Value; label: ReactNode }[];
  value: Value;
  onChange: (value: Value) => void;
}

/** Radio buttons, for a few options that are worth comparing. */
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

/** Never passes a half-typed date to `onChange`, such as one in the year 0002. */
export function DateField({ value, onChange, ...props }: DateFieldProps) {
  const [{ hint = [], ...frame }, attributes] = apart(props);
  const movedOn = useDateRolloverHint(frame.id, value);
  return (
    <Field
      {...frame}
      hint={movedOn ? [hint, movedOn].flat() : hint}
      control={(described) => <DateInput {...attributes} {...described} value={value} onChange={onChange} />}
    />
  );
}
