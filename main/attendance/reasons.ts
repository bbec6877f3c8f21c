import {
  type AttendanceReason,
  DEFAULT_REASON_MAPPING,
  defaultExcused,
  type ReasonMapping,
} from '#shared/attendance/kinds';
import type { Db } from '../db/sql';
import { readSetting, writeSetting } from '../settings';

/** Stores which reasons the school counts as excused. A change never affects attendance that is stored already. */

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

/**
 * Returns the reason as it is stored with an absence, a late arrival or a time out of the room. Whether it is excused is
 * decided here, and stays so if the school's rule changes later.
 */
export function decided(db: Db, { reason = 'unverified', excused, note }: GivenReason) {
  return {
    reason,
    excused: Number(excused ?? defaultExcused(reason, readReasonMapping(db))),
    note: note ?? null,
  };
}
