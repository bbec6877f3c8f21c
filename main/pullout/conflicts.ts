import {
  blockLoads,
  childrenOf,
  missedBlocks,
  mostFirst,
  outAt,
  overlaps,
  worstBlocks,
} from '#shared/pullout/conflicts';
import type {
  EventConflictSummary,
  MissedBlock,
  OutNowRow,
  PulloutWeekOverlay,
} from '#shared/pullout/replies';
import type { TimeSpan } from '#shared/schedule/day';
import { byLocale } from '#shared/text/order';
import type { Db } from '../db/sql';
import { namesInYear, resolveCanonical } from '../roster';
import { resolveRange } from '../schedule';
import { occurrencesIn } from './schedules';

/** `sectionId` only selects the blocks. Children who are out during a block count, whatever their class. */
export function weekOverlay(
  db: Db,
  yearId: string,
  from: string,
  to: string,
  sectionId?: string,
): PulloutWeekOverlay {
  const occurrences = occurrencesIn(db, yearId, from, to);
  const days = resolveRange(db, yearId, from, to, sectionId)
    .filter(({ cycleDayId, items }) => cycleDayId !== null || items.length > 0)
    .map(({ date, cycleDayLabel, items }) => ({
      date,
      cycleDayLabel,
      loads: blockLoads(date, items, occurrences),
    }));
  return { days, worst: worstBlocks(days.flatMap(({ loads }) => loads)) };
}

export function missedFor(
  db: Db,
  yearId: string,
  studentId: string,
  from: string,
  to: string,
  sectionId?: string,
): MissedBlock[] {
  const days = resolveRange(db, yearId, from, to, sectionId).map(({ date, items }) => ({
    date,
    blocks: items,
  }));
  return missedBlocks(resolveCanonical(db, studentId), days, occurrencesIn(db, yearId, from, to));
}

export function outNowFor(db: Db, yearId: string, date: string, time: string): OutNowRow[] {
  return outAt(occurrencesIn(db, yearId, date, date), date, time);
}

/** Returns the ids of the children who are in a pull-out at this time. The teacher cannot call on them. */
export function outNowIdsFor(db: Db, yearId: string, date: string, time: string): string[] {
  return outNowFor(db, yearId, date, time).map(({ studentId }) => studentId);
}

/**
 * Returns the children who would be out during an event. It is only a warning, since the teacher can settle a clash with the
 * provider.
 */
export function eventConflicts(
  db: Db,
  yearId: string,
  proposal: TimeSpan & { date: string },
): EventConflictSummary {
  const clashes = occurrencesIn(db, yearId, proposal.date, proposal.date).filter((session) =>
    overlaps(session, proposal),
  );
  const studentIds = childrenOf(clashes);
  const nameOf = namesInYear(db, yearId, studentIds);
  const services = [...new Set(clashes.map(({ name }) => name))].map((name) => {
    const children = childrenOf(clashes.filter((session) => session.name === name));
    return { name, count: children.length, students: children.map(nameOf).sort() };
  });
  return {
    studentIds,
    students: studentIds.map((id) => ({ id, name: nameOf(id) })).sort((a, b) => byLocale(a.name, b.name)),
    services: services.sort(mostFirst),
  };
}
