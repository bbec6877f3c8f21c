import { type DateSpan, isStoredDate, type PeriodShape } from '../year-rules';

export interface FiledPeriod extends PeriodShape {
  id: string;
}

interface DueDateRemark {
  /** `warn` is for a date that is probably a typing mistake. */
  level: 'warn' | 'note';
  text: string;
}

const contains = ({ startDate, endDate }: DateSpan, date: string) => startDate <= date && date <= endDate;

/**
 * Returns a remark if a due date is surprising. It is shown while the teacher types. The date never decides where an
 * assignment counts: it counts in the grading period that it is filed in.
 */
export function describeDueDate(
  dueDate: string,
  gradingPeriodId: string,
  periods: readonly FiledPeriod[],
  year: PeriodShape | null,
): DueDateRemark | null {
  if (!isStoredDate(dueDate)) return null;
  const filed = periods.find(({ id }) => id === gradingPeriodId);

  if (year && !contains(year, dueDate)) {
    const andFiled = filed ? ` and filed in ${filed.label}` : '';
    return {
      level: 'warn',
      text: `${dueDate} is outside the ${year.label} school year, which runs ${year.startDate} to ${year.endDate}. It is saved as typed${andFiled}; check the year in the date before this goes on a report card.`,
    };
  }
  if (filed && contains(filed, dueDate)) return null;

  const other = periods.find((period) => period !== filed && contains(period, dueDate));
  if (!filed) return other ? { level: 'note', text: `${dueDate} falls in ${other.label}.` } : null;
  return {
    level: 'note',
    text: other
      ? `${dueDate} falls in ${other.label}, and this assignment is filed in ${filed.label}. It counts in ${filed.label} — the grading period it is filed in decides that, not the date.`
      : `${dueDate} falls between grading periods. This assignment is filed in ${filed.label}, which runs ${filed.startDate} to ${filed.endDate}, and counts there.`,
  };
}
