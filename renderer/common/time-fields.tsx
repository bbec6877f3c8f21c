import { TimeInput } from './date-input';
import { apart, type DateFieldProps, Field } from './fields';

/** As a date field, with `HH:MM` as its value. */
type TimeFieldProps = DateFieldProps;

/** Shows what is typed and keeps half-typed times to itself. */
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
  /** It may end at the minute it starts. */
  mayBeOneMoment?: boolean;
}

/** When something starts and ends, for a row of other fields. Its form notices when it ends too early. */
export function FromUntil({ from, until, mayBeOneMoment = false }: FromUntilProps) {
  const order = mayBeOneMoment ? { notBefore: from.id } : { after: from.id };
  return (
    <>
      <TimeField {...from} />
      <TimeField {...order} {...until} />
    </>
  );
}
