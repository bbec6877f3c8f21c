import type { AttendanceDay, Occurrence } from '#shared/attendance/day';
import { type AttendanceReason, REASON_LABELS } from '#shared/attendance/kinds';
import { type AttendanceTally, attendanceRate, tally } from '#shared/attendance/tally';
import type { DocumentData } from '#shared/print/templates';
import { goesBy, legalNames } from '#shared/roster/names';
import { todayIso } from '#shared/time';
import type { Db } from '../db/sql';
import { sectionName } from '../db/year';
import { getStudent, legalNamesInYear } from '../roster';
import type { DateRange } from '../schedule';
import { classHistory, studentHistory } from './days';

/**
 * Builds the attendance letter and the class summary from the taken days of a range. These documents are for families, so
 * the teacher's notes are left out.
 */

export interface LetterData {
  studentId: string;
  absences: { date: string; reason: AttendanceReason; excused: boolean }[];
  tardies: { date: string; arrival: string; reason: AttendanceReason; excused: boolean }[];
  tally: AttendanceTally;
  rate: string | null;
}

export const letterData = (db: Db, studentId: string, yearId: string, range: DateRange): LetterData =>
  letterOf(studentId, studentHistory(db, studentId, yearId, range));

function letterOf(studentId: string, days: readonly AttendanceDay[]): LetterData {
  const taken = days.filter((day) => day.taken);
  const why = ({ reason, excused }: Occurrence) => ({ reason, excused });
  const counts = tally(taken);
  return {
    studentId,
    absences: taken.flatMap(({ date, absence }) => (absence ? [{ date, ...why(absence) }] : [])),
    tardies: taken.flatMap(({ date, tardy }) =>
      tardy ? [{ date, arrival: tardy.arrival, ...why(tardy) }] : [],
    ),
    tally: counts,
    rate: attendanceRate(counts),
  };
}

const inWords = <Row extends { reason: AttendanceReason }>(rows: Row[]) =>
  rows.map((row) => ({ ...row, reason: REASON_LABELS[row.reason] }));

export function attendanceLetterData(
  db: Db,
  studentId: string,
  yearId: string,
  range: DateRange,
): DocumentData<'attendance-letter'> {
  const student = getStudent(db, studentId);
  const { absences, tardies, tally, rate } = letterData(db, studentId, yearId, range);
  const { outIntervals: _, ...totals } = tally;
  return {
    payload: {
      'ID-GN': student ? goesBy(student) : '',
      'ID-LN': student ? legalNamesInYear(db, yearId, [student.id])(student.id) : '',
      'ID-S': student?.school_id ?? '',
      ATT: { absences: inWords(absences), tardies: inWords(tardies), totals, rate },
    },
    params: paramsOf('', range),
  };
}

export function attendanceSummaryData(
  db: Db,
  sectionId: string,
  yearId: string,
  range: DateRange,
): DocumentData<'attendance-summary'> {
  const history = classHistory(db, sectionId, yearId, range);
  const nameOf = legalNames(history.map(({ student }) => student));
  const rows = history.map(({ student, days }) => {
    const { tally, rate } = letterOf(student.id, days);
    const { outIntervals: _, ...totals } = tally;
    return {
      goesBy: goesBy(student),
      legalName: nameOf(student.id),
      schoolId: student.school_id ?? '',
      ...totals,
      rate,
    };
  });
  return {
    payload: {
      'ID-GN': rows.map((row) => row.goesBy),
      'ID-LN': rows.map((row) => row.legalName),
      'ID-S': rows.map((row) => row.schoolId),
      ATT: { rows },
    },
    params: paramsOf(sectionName(db, sectionId), range),
  };
}

const paramsOf = (sectionName: string, { from, to }: DateRange) => ({
  sectionName,
  periodLabel: '',
  fromDate: from,
  toDate: to,
  generatedOn: todayIso(),
});
