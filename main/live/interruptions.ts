import { randomUUID } from 'node:crypto';
import type { Interruption } from '#shared/live/replies';
import { nowIso } from '#shared/time';
import { type Db, sql } from '../db/sql';
import { assertYearOpen } from '../db/year';
import { LiveError } from './error';

/**
 * Records lost time while it happens. One tap starts the clock. The next one says what the interruption was, and stops the
 * clock.
 */

const INTERRUPTION = `
  SELECT interruption.id, section_id AS sectionId, category_id AS categoryId, category.name AS categoryName,
         started_at AS startedAt, ended_at AS endedAt, note
  FROM interruption LEFT JOIN interruption_category category ON category.id = category_id`;

interface Place {
  yearId: string;
  /** If null or absent, the interruption is for the whole school. */
  sectionId?: string | null;
}

/** A class has only one running interruption. If there is one, returns it unchanged. */
export function startInterruption(db: Db, { yearId, sectionId = null }: Place): Interruption {
  assertYearOpen(db, yearId);
  const running = openInterruption(db, sectionId);
  if (running) return running;
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO interruption (id, year_id, section_id, started_at, created_at, updated_at)
     VALUES (:id, :yearId, :sectionId, :now, :now, :now)`,
  ).run({ id, yearId, sectionId, now: nowIso() });
  return readInterruption(db, id) as Interruption;
}

interface Ending {
  interruptionId: string;
  categoryId: string;
  note?: string | null;
}

export function endInterruption(db: Db, { interruptionId, categoryId, note = null }: Ending): Interruption {
  const started = readInterruption(db, interruptionId);
  if (!started) throw new LiveError('That interruption no longer exists.');
  const now = nowIso();
  if (now < started.startedAt) throw new LiveError('An interruption cannot end before it started.');
  // If the teacher forgets the second tap until another day, the night must not count as lost time. Only she knows how long
  // the interruption was, so it is stored with 0 minutes.
  const end = now.slice(0, 10) === started.startedAt.slice(0, 10) ? now : started.startedAt;
  sql(
    db,
    `UPDATE interruption SET category_id = :categoryId, ended_at = :end, note = :note, updated_at = :now
     WHERE id = :interruptionId`,
  ).run({ interruptionId, categoryId, note, end, now });
  return readInterruption(db, interruptionId) as Interruption;
}

/** Returns the running interruption of a class or, if `sectionId` is null, of the whole school. */
export function openInterruption(db: Db, sectionId: string | null = null): Interruption | undefined {
  return sql<Interruption>(
    db,
    `${INTERRUPTION} WHERE section_id IS ? AND ended_at IS NULL AND voided_at IS NULL
     ORDER BY started_at DESC`,
  ).get(sectionId);
}

export function readInterruption(db: Db, id: string): Interruption | undefined {
  return sql<Interruption>(db, `${INTERRUPTION} WHERE interruption.id = ?`).get(id);
}
