import {
  type AttendanceReason,
  DEFAULT_REASON_MAPPING,
  defaultExcused,
  type ReasonMapping,
} from '#shared/attendance/kinds';
import type { Db } from '../db/sql';
import { readSetting, writeSetting } from '../settings';

/** The school's rule on which reasons count as excused. It never changes what is on file. */

const SETTING = 'attendance.reasonExcusedMapping';

export const readReasonMapping = (db: Db): ReasonMapping => ({
  ...DEFAULT_REASON_MAPPING,
  ...(readSetting(db, SETTING) as Partial<ReasonMapping> | null),
});

export function writeReasonMapping(db: Db, changes: Partial<ReasonMapping>): ReasonMapping {
  const mapping = { ...readReasonMapping(db), ...changes };
  writeSetting(db, SETTING, mapping);
  return mapping;
}

export interface GivenReason {
  reason?: AttendanceReason;
  excused?: boolean;
  note?: string;
}

/** What is stored of an occurrence: the excusal is decided when it is entered, and stays. */
export function decided(db: Db, { reason = 'unverified', excused, note }: GivenReason) {
  return {
    reason,
    excused: Number(excused ?? defaultExcused(reason, readReasonMapping(db))),
    note: note ?? null,
  };
}
