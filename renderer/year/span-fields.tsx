import { IPC } from '#shared/ipc/channels';
import type { PeriodShape } from '#shared/year-rules';
import { DateField, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';

interface SpanFieldsProps {
  /** The first part of the fields' ids. It is followed by "label", "start" or "end". */
  prefix: string;
  nameLabel: string;
  hint?: string;
  value: PeriodShape;
  onChange: (value: PeriodShape) => void;
  readOnly?: boolean;
}

/** Fields for the name, the first and the last day of a school year or a grading period. */
export function SpanFields({ prefix, nameLabel, hint, value, onChange, readOnly }: SpanFieldsProps) {
  return (
    <div className="span-fields">
      <TextField
        id={`${prefix}label`}
        label={nameLabel}
        hint={hint}
        required
        {...limitsOf(IPC.periodCreate, 'label')}
        readOnly={readOnly}
        value={value.label}
        onChange={(label) => onChange({ ...value, label })}
      />
      <DateField
        id={`${prefix}start`}
        label="First day"
        readOnly={readOnly}
        value={value.startDate}
        onChange={(startDate) => onChange({ ...value, startDate })}
      />
      <DateField
        id={`${prefix}end`}
        label="Last day"
        readOnly={readOnly}
        value={value.endDate}
        onChange={(endDate) => onChange({ ...value, endDate })}
      />
    </div>
  );
}

export const EMPTY_SPAN: PeriodShape = { label: '', startDate: '', endDate: '' };
