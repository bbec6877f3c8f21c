import type { AttendanceDay, Occurrence, OutInterval } from '#shared/attendance/day';
import { buildEnforcedCsv, type CsvColumn } from '#shared/export/csv';
import { goesBy } from '#shared/roster/names';
import type { Db } from '../db/sql';
import type { ListedStudent } from '../roster';
import type { DateRange } from '../schedule';
import { classHistory } from './days';

interface AttendanceRow {
  student: ListedStudent;
  day: AttendanceDay;
}

const whyOf = ({ absence, tardy }: AttendanceDay) => absence ?? tardy;

const excusal = (why: Occurrence | undefined) => (why ? (why.excused ? 'excused' : 'unexcused') : '');

const outText = ({ departure, returned, reason }: OutInterval) =>
  `${departure}-${returned ?? 'no return'} (${reason})`;

const ATTENDANCE_CSV_COLUMNS: readonly CsvColumn<AttendanceRow>[] = [
  { group: 'ID-GN', header: 'Goes by', value: ({ student }) => goesBy(student) },
  { group: 'ID-LN', header: 'Legal first', value: ({ student }) => student.first_name },
  { group: 'ID-LN', header: 'Legal last', value: ({ student }) => student.last_name },
  { group: 'ID-S', header: 'Student ID', value: ({ student }) => student.school_id ?? '' },
  { group: 'ATT', header: 'Date', value: ({ day }) => day.date },
  { group: 'ATT', header: 'Status', value: ({ day }) => day.status },
  { group: 'ATT', header: 'Reason', value: ({ day }) => whyOf(day)?.reason ?? '' },
  { group: 'ATT', header: 'Excused', value: ({ day }) => excusal(whyOf(day)) },
  { group: 'ATT', header: 'Arrival', value: ({ day }) => day.tardy?.arrival ?? '' },
  { group: 'ATT', header: 'Out intervals', value: ({ day }) => day.outIntervals.map(outText).join('; ') },
];

/** Writes one line for each child and taken day. */
export function exportAttendanceCsv(db: Db, sectionId: string, yearId: string, range: DateRange): string {
  const rows = classHistory(db, sectionId, yearId, range).flatMap(({ student, days }) =>
    days.filter(({ taken }) => taken).map((day) => ({ student, day })),
  );
  return buildEnforcedCsv('csv-attendance', ATTENDANCE_CSV_COLUMNS, rows).csv;
}
