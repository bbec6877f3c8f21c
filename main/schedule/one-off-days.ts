import { randomUUID } from 'node:crypto';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';

/** A one-off day is a date on which another day template runs, for all classes or for one. */

interface OneOffDay {
  date: string;
  templateId: string;
  sectionId?: string | null;
  note?: string | null;
}

export function setException(db: Db, yearId: string, day: OneOffDay): void {
  assertYearOpen(db, yearId, day.date);
  const { date, templateId, sectionId = null, note = null } = day;
  sql(
    db,
    `INSERT INTO schedule_exception (id, year_id, day_date, template_id, section_id, note, created_at, updated_at)
     VALUES (:id, :yearId, :date, :templateId, :sectionId, :note, :now, :now)
     ON CONFLICT (year_id, day_date, COALESCE(section_id, '')) DO UPDATE
     SET template_id = excluded.template_id, note = excluded.note, updated_at = excluded.updated_at`,
  ).run({ id: randomUUID(), yearId, date, templateId, sectionId, note, now: nowIso() });
}

/** Without `sectionId`, removes the one-off day that is for all classes. Those of single classes stay. */
export function clearException(db: Db, yearId: string, date: string, sectionId: string | null = null): void {
  sql(db, 'DELETE FROM schedule_exception WHERE year_id = ? AND day_date = ? AND section_id IS ?').run(
    yearId,
    date,
    sectionId,
  );
}

/**
 * Returns the template id of each one-off day. If a class has its own one-off day, that counts instead of the one for all
 * classes.
 */
export function oneOffDays(db: Db, yearId: string, sectionId: string | null): Map<string, string> {
  const days = sql<{ day_date: string; template_id: string }>(
    db,
    `SELECT day_date, template_id FROM schedule_exception
     WHERE year_id = ? AND (section_id IS NULL OR section_id = ?) ORDER BY section_id NULLS FIRST`,
  ).all(yearId, sectionId);
  return new Map(days.map(({ day_date, template_id }) => [day_date, template_id]));
}
