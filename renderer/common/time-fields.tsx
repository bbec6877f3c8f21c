import { TimeInput } from './date-input';
import { apart, type DateFieldProps, Field } from './fields';

/** The props of a date field, but with `HH:MM` as the value. */
type TimeFieldProps = DateFieldProps;

/** Never passes a half-typed time to `onChange`. */
export function TimeField({ value, onChange, ...props }: TimeFieldProps) {
  const [frame, attributes] = apart(props);
  return (
    <Field
      {...frame}
      control={(described) => <TimeInput {...attributes} {...described} value={value} onChange={onChange} />}
    />
  );
}

interface FromUntilProps {
  from: TimeFieldProps;
  until: TimeFieldProps;
  /** Allows the end to be the same as the start. */
  mayBeOneMoment?: boolean;
}

/**
 * Two fields for the start and the end of something, for a row of other fields. The form refuses an end that is too early.
 */
export function FromUntil({ from, until, mayBeOneMoment = false }: FromUntilProps) {
  const order = mayBeOneMoment ? { notBefore: from.id } : { after: from.id };
  return (
    <>
      <TimeField {...from} />
      <TimeField {...order} {...until} />
    </>
  );
}
