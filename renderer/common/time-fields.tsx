import { useState } from 'react';
import { TimeInput } from './date-input';
import { apart, type DateFieldProps, Field } from './fields';

/** As a date field, with `HH:MM` as its value. */
export type TimeFieldProps = DateFieldProps;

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

/** When something starts and ends. Stands in a row with other fields, and says so when it ends too early. */
export function FromUntil({ from, until, mayBeOneMoment = false }: FromUntilProps) {
  const [typing, setTyping] = useState(false);
  const whileTyping = { onFocus: () => setTyping(true), onBlur: () => setTyping(false) };
  const inOrder =
    !from.value || !until.value || (mayBeOneMoment ? from.value <= until.value : from.value < until.value);
  const tooEarly = mayBeOneMoment ? 'It cannot end before it starts.' : 'It has to end after it starts.';
  const fault = until.fault ?? (inOrder ? null : tooEarly);
  return (
    <>
      <TimeField {...from} {...whileTyping} />
      <TimeField {...until} {...whileTyping} fault={fault} wrong={until.wrong ?? (typing ? null : fault)} />
    </>
  );
}
