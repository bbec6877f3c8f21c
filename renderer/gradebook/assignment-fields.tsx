import type { ReactNode } from 'react';
import { describeDueDate, type FiledPeriod } from '#shared/grades/due-date';
import type { GradeCategory } from '#shared/grades/math';
import { parseHundredths } from '#shared/grades/units';
import { IPC } from '#shared/ipc/channels';
import type { PeriodShape } from '#shared/year-rules';
import { ChoiceField, DateField, Field, TextField } from '../common/fields';
import { limitsOf } from '../common/limits';
import { errorMessage } from '../common/press';
import { StandingLine } from './standing-line';

/** The fields that `NewAssignmentDialog` and `CorrectAssignmentDialog` share. */

interface Held<Value = string> {
  value: Value;
  onChange: (value: Value) => void;
}

export const NameField = (held: Held) => (
  <TextField id="assignment-name" label="Name" {...limitsOf(IPC.gradeCreateAssignment, 'name')} {...held} />
);

export function CategoryField({
  categories,
  choose,
  hint,
  ...held
}: Held & { categories: readonly GradeCategory[]; choose: string; hint?: string }) {
  if (categories.length === 0) return null;
  return (
    <ChoiceField
      id="assignment-category"
      label="Category"
      hint={hint}
      choose={choose}
      options={categories.map(({ id, name }) => ({ value: id, label: name }))}
      {...held}
    />
  );
}

export interface Filing {
  gradingPeriodId: string;
  periods: readonly FiledPeriod[];
  year: PeriodShape;
}

export const DueField = (held: Held & { notBefore?: string }) => (
  <DateField id="assignment-due" label="Due" required {...held} />
);

export function DueDateLine({ date, filing }: { date: string; filing: Filing }) {
  const remark = describeDueDate(date, filing.gradingPeriodId, filing.periods, filing.year);
  return (
    <StandingLine level={remark?.level === 'warn' ? 'warn' : 'quiet'}>
      {remark?.text ?? 'Missing work is aged from the due date, in school days.'}
    </StandingLine>
  );
}

interface PointsPossible {
  /** In hundredths. Null if the text is not a valid number of points. */
  value: number | null;
  problem: string | null;
}

export function parsePointsPossible(text: string): PointsPossible {
  if (text.trim() === '') return { value: null, problem: 'Type how many points this assignment is out of.' };
  try {
    return { value: parseHundredths(text, { field: 'Points possible' }), problem: null };
  } catch (refusal) {
    return { value: null, problem: errorMessage(refusal) };
  }
}

export const POINTS_FIELD = 'assignment-points';

export function PointsField({
  value,
  onChange,
  problem,
  remark,
}: Held & { problem: string | null; remark: ReactNode }) {
  const line = `${POINTS_FIELD}-line`;
  return (
    <div>
      <Field
        id={POINTS_FIELD}
        label="Points possible"
        control={({ id }) => (
          <input
            id={id}
            className="short"
            inputMode="decimal"
            autoComplete="off"
            aria-describedby={line}
            aria-invalid={problem !== null || undefined}
            value={value}
            onChange={(event) => onChange(event.target.value)}
          />
        )}
      />
      <StandingLine id={line} level={problem === null ? 'quiet' : 'refusal'}>
        {problem ?? remark}
      </StandingLine>
    </div>
  );
}
