import { useState } from 'react';
import { TimeInput } from './date-input';
import { type DateFieldProps, Field } from './fields';

/** As a date field, with `HH:MM` as its value. */
export type TimeFieldProps = DateFieldProps;

/** Shows what is typed and keeps half-typed times to itself. */
export function TimeField({
  id,
  label,
  hint,
  wrong,
  inline,
  value,
  onChange,
  ...attributes
}: TimeFieldProps) {
  return (
    <Field
      {...{ id, label, hint, wrong, inline }}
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

/** When something starts and ends. Stands in a row with other fields, and says so when it ends too early. */
export function FromUntil({ from, until, mayBeOneMoment = false }: FromUntilProps) {
  const [typing, setTyping] = useState(false);
  const whileTyping = { onFocus: () => setTyping(true), onBlur: () => setTyping(false) };
  const inOrder =
    !from.value || !until.value || (mayBeOneMoment ? from.value <= until.value : from.value < until.value);
  const tooEarly = mayBeOneMoment ? 'It cannot end before it starts.' : 'It has to end after it starts.';
  return (
    <>
      <TimeField {...from} {...whileTyping} />
      <TimeField {...until} {...whileTyping} wrong={until.wrong ?? (inOrder || typing ? null : tooEarly)} />
    </>
  );
}
