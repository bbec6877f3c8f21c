import { dayMonthYear } from '#shared/text/dates';
import { isStoredDate } from '#shared/year-rules';
import { type Db, sql } from '../sql';

/**
 * One upgrade allows only one school year in progress. If it failed because two such years have classes, this explains that
 * to the teacher. Returns undefined if something else has failed. The upgrade also adds the column `voided_at`: if that
 * exists, the upgrade was completed, and cannot be what failed.
 */
export function describeActiveYearCollision(db: Db): string | undefined {
  const columns = sql<{ name: string }>(db, `SELECT name FROM pragma_table_info('school_year')`).all();
  if (columns.length === 0 || columns.some((column) => column.name === 'voided_at')) return undefined;

  const years = sql<{ label: string; start_date: string; end_date: string; classes: number }>(
    db,
    `SELECT label, start_date, end_date,
            (SELECT count(*) FROM section WHERE year_id = school_year.id) AS classes
     FROM school_year WHERE status = 'active' ORDER BY start_date, rowid`,
  ).all();
  if (years.length < 2) return undefined;

  const lines = years.map(({ label, start_date, end_date, classes }) => {
    const count = classes === 1 ? '1 class' : `${classes} classes`;
    return `    • ${label} — ${spokenDate(start_date)} to ${spokenDate(end_date)}, ${count}`;
  });
  return [
    'Orvane found two school years both marked as the one in progress, and both have classes in them:',
    lines.join('\n'),
    'Orvane keeps one school year in progress at a time. When the extra year is empty it moves it aside by itself. It will not choose between two years that both hold classes, because picking the wrong one would put a year of work out of reach.',
    'Nothing has been changed. Your data is exactly as it was before you opened the app, and your backups are untouched.',
    'If someone is helping you, tell them: the upgrade to data version 27 stopped on "one active school year", and the database is still at version 26.',
  ].join('\n\n');
}

const spokenDate = (date: string) => (isStoredDate(date) ? dayMonthYear(date) : date);
