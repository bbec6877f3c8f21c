import type { PageIdentity } from '#shared/subfolder/print';
import { nowTime, todayIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { sectionName } from '../db/year';
import { stringSetting } from '../settings';

/** The class and the date that a page describes. All records on the page are read for that date. */
export interface PageScope {
  sectionId: string;
  yearId: string;
  targetDate: string;
}

export function pageIdentity(
  db: Db,
  { sectionId, yearId, targetDate }: PageScope,
  at = nowTime(),
): PageIdentity {
  const year = sql<{ label: string }>(db, 'SELECT label FROM school_year WHERE id = ?').get(yearId);
  const today = todayIso();
  return {
    teacherName: stringSetting('teacher.name', db) ?? '',
    sectionName: sectionName(db, sectionId),
    yearLabel: year?.label ?? '',
    targetDate,
    printedOn: today,
    printedAt: at,
    generatedOn: today,
  };
}
