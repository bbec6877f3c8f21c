/*
 * Finds or creates the rotation board of a class for a date, and changes it. Changes, including
 * rotations, go through configureBoard, which loads the board, checks its year, merges and checks
 * the values, writes them and reads the row back. An existing board can still be read in a closed
 * year, but not changed.
 */
import { randomUUID } from 'node:crypto';
import { rotationFault } from '#shared/live/limits';
import type { RotationBoard } from '#shared/live/replies';
import { advance } from '#shared/live/rotation';
import { nowIso, todayIso } from '#shared/time';
import { withChanges } from '../db/rows';
import { type Db, sql } from '../db/sql';
import { assertClassYearOpen, assertYearOpen } from '../db/year';
import { LiveError } from './error';

/** Reads and writes rotation boards. Each has the grouping of a class on one day, and how often the groups have moved on. */

const BOARD = `SELECT id, section_id AS sectionId, group_set_id AS groupSetId, minutes, position, board_date AS boardDate
  FROM rotation_board`;

export function readBoard(db: Db, boardId: string): RotationBoard | undefined {
  return sql<RotationBoard>(db, `${BOARD} WHERE id = ?`).get(boardId);
}

/** Creates the board if the class has none on this day. */
export function boardFor(
  db: Db,
  { yearId, sectionId, date = todayIso() }: { yearId: string; sectionId: string; date?: string },
): RotationBoard {
  // Two boards of one day can have the same creation time. The higher rowid then wins, so the one
  // inserted later is returned.
  const newest = sql<RotationBoard>(
    db,
    `${BOARD} WHERE section_id = ? AND board_date = ? ORDER BY created_at DESC, rowid DESC LIMIT 1`,
  ).get(sectionId, date);
  if (newest) return newest;
  // This check comes after the lookup, so that a closed year still shows the boards it has.
  assertYearOpen(db, yearId);
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO rotation_board (id, year_id, section_id, board_date, created_at, updated_at)
     VALUES (:id, :yearId, :sectionId, :date, :now, :now)`,
  ).run({ id, yearId, sectionId, date, now: nowIso() });
  // The insert names no grouping, minutes or position. Reading the row back returns the values the
  // table gave them.
  return readBoard(db, id) as RotationBoard;
}

type BoardChanges = Partial<Pick<RotationBoard, 'groupSetId' | 'minutes' | 'position'>>;

/** If the grouping changes, the rotation continues from the same position. */
export function configureBoard(db: Db, boardId: string, changes: BoardChanges): RotationBoard {
  const board = requireBoard(db, boardId);
  assertClassYearOpen(db, board.sectionId);
  const changed = withChanges(board, changes);
  // Checks the merged value, so the stored minutes are tested again even when only the position
  // changes.
  const fault = rotationFault(changed.minutes);
  if (fault) throw new LiveError(fault);
  // Writes all three columns each time, so `changed` must also carry the old values of fields that
  // the caller left out.
  sql(
    db,
    `UPDATE rotation_board SET group_set_id = :groupSetId, minutes = :minutes, position = :position, updated_at = :now
     WHERE id = :id`,
  ).run({ ...changed, now: nowIso() });
  return requireBoard(db, boardId);
}

/**
 * Turns a relative step into an absolute position and stores it. A negative `by` moves the groups
 * back.
 */
export function rotate(db: Db, boardId: string, by?: number): RotationBoard {
  return configureBoard(db, boardId, { position: advance(requireBoard(db, boardId).position, by) });
}

function requireBoard(db: Db, boardId: string): RotationBoard {
  const board = readBoard(db, boardId);
  if (!board) throw new LiveError('That rotation board no longer exists.');
  return board;
}
