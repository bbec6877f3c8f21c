import { formatMinutes, type Grain, type Lost } from '#shared/losttime/totals';
import type { DocumentData } from '#shared/print/templates';
import { type Db, sql } from '../db/sql';
import { sectionName } from '../db/year';
import { stringSetting } from '../settings';
import { type LostTimeRange, listEntries, summary } from './entries';

/** Prepares the summary for a principal: the time lost in a range of days, and nothing about a child. */
export function lostTimeSummaryData(
  db: Db,
  { grain, ...range }: LostTimeRange & { grain: Grain },
): DocumentData<'lost-time-summary'> {
  const totals = summary(db, { ...range, grain });
  const timed = listEntries(db, range).filter(({ source }) => source === 'live').length;
  const year = sql<{ label: string }>(db, 'SELECT label FROM school_year WHERE id = ?').get(range.yearId);

  return {
    payload: {},
    params: {
      schoolName: stringSetting('school.name', db) ?? '',
      teacherName: stringSetting('teacher.name', db) ?? '',
      yearLabel: year?.label ?? '',
      scopeLabel: range.sectionId ? sectionName(db, range.sectionId) : 'All classes',
      from: range.from,
      to: range.to,
      grain,
      totalMinutes: totals.totalMinutes,
      totalLabel: formatMinutes(totals.totalMinutes),
      totalEntries: totals.totalEntries,
      buckets: totals.buckets.map(inWords),
      categories: totals.categories.map(({ categoryId: _, categoryName: name, ...lost }) =>
        inWords({ name, ...lost }),
      ),
      notableDays: totals.notableDays.map(({ entries: _, ...day }) => inWords(day)),
      timedEntries: timed,
      enteredEntries: totals.totalEntries - timed,
    },
  };
}

const inWords = <Row extends Pick<Lost, 'minutes'>>(row: Row) => ({
  ...row,
  label: formatMinutes(row.minutes),
});
