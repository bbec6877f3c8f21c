import { randomUUID } from 'node:crypto';
import { type ItemKind, type Rotation, WIDTH_PER_KIND } from '#shared/seating/kinds';
import type {
  LayoutItem,
  LayoutRecord,
  LayoutRetirePreview,
  LayoutSummary,
  Seat,
  SeatFact,
} from '#shared/seating/replies';
import { nowIso } from '#shared/time';
import { type Db, inTransaction, sql } from '../db/sql';
import { assertClassYearOpen } from '../db/year';
import { appliedChartsOn, chartOn } from './charts';
import { SeatingStoreError } from './error';
import { seatFacts, seatsForItem } from './geometry';

/**
 * Stores the layouts of rooms with their furniture. A seat keeps its id when it is moved, because charts from months ago
 * refer to it. For the same reason a layout can be retired, but never deleted.
 */

const SUMMARY = `SELECT id, section_id AS sectionId, name, grid_cols AS gridCols, grid_rows AS gridRows, active
  FROM seating_layout`;

const gone = () => new SeatingStoreError('That layout no longer exists.');

/** Includes retired layouts, after the others: the class may still be using one. */
export function listLayouts(db: Db, sectionId: string): LayoutSummary[] {
  return sql<LayoutSummary>(db, `${SUMMARY} WHERE section_id = ? ORDER BY active DESC, name`).all(sectionId);
}

export function readLayout(db: Db, layoutId: string): LayoutRecord | null {
  const layout = sql<LayoutSummary>(db, `${SUMMARY} WHERE id = ?`).get(layoutId);
  if (!layout) return null;
  const items = sql<LayoutItem>(
    db,
    `SELECT id, kind, label, col, row, width, height, rotation, sort FROM layout_item
     WHERE layout_id = ? ORDER BY sort, created_at, rowid`,
  ).all(layoutId);
  const seats = sql<Seat>(
    db,
    `SELECT id, item_id AS itemId, seat_index AS seatIndex, col, row, label FROM seat
     WHERE layout_id = ? ORDER BY row, col, rowid`,
  ).all(layoutId);
  return { ...layout, items, seats };
}

export function requireLayout(db: Db, layoutId: string): LayoutRecord {
  const layout = readLayout(db, layoutId);
  if (!layout) throw gone();
  return layout;
}

/** Returns the facts about each seat by its id, in the order of the seats. */
export const seatFactsFor = (db: Db, layoutId: string): Map<string, SeatFact> =>
  seatFacts(requireLayout(db, layoutId));

interface NewLayout {
  sectionId: string;
  name: string;
  gridCols?: number;
  gridRows?: number;
}

export function createLayout(
  db: Db,
  { sectionId, name, gridCols = 16, gridRows = 12 }: NewLayout,
): LayoutRecord {
  assertClassYearOpen(db, sectionId);
  const id = randomUUID();
  sql(
    db,
    `INSERT INTO seating_layout (id, section_id, name, grid_cols, grid_rows, created_at, updated_at)
     VALUES (:id, :sectionId, :name, :gridCols, :gridRows, :now, :now)`,
  ).run({ id, sectionId, name: freeName(db, sectionId, name), gridCols, gridRows, now: nowIso() });
  return requireLayout(db, id);
}

/** Charts do not store the name of their layout, so charts that are applied already show the new name, too. */
export function renameLayout(db: Db, layoutId: string, name: string): void {
  const layout = sql<LayoutSummary>(db, `${SUMMARY} WHERE id = ?`).get(layoutId);
  if (!layout) throw gone();
  sql(db, 'UPDATE seating_layout SET name = ?, updated_at = ? WHERE id = ?').run(
    freeName(db, layout.sectionId, name, layoutId),
    nowIso(),
    layoutId,
  );
}

/** Returns the name without spaces around it. Refuses a name that another layout of the class has. */
function freeName(db: Db, sectionId: string, typed: string, layoutId = ''): string {
  const name = typed.trim();
  if (!name) throw new SeatingStoreError('A layout needs a name.');
  const taken = sql(db, 'SELECT 1 FROM seating_layout WHERE section_id = ? AND name = ? AND id <> ?');
  if (taken.get(sectionId, name, layoutId))
    throw new SeatingStoreError(`This class already has a layout called “${name}”.`);
  return name;
}

export function setLayoutActive(db: Db, layoutId: string, active: boolean): void {
  const { changes } = sql(db, 'UPDATE seating_layout SET active = ?, updated_at = ? WHERE id = ?').run(
    Number(active),
    nowIso(),
    layoutId,
  );
  if (changes === 0) throw gone();
}

export function previewRetireLayout(db: Db, layoutId: string, asOf: string): LayoutRetirePreview {
  const { name, sectionId } = requireLayout(db, layoutId);
  const charts = appliedChartsOn(db, layoutId);
  const inForce = chartOn(db, sectionId, asOf)?.layoutId === layoutId;
  return {
    ...{ name, charts, inForce },
    keeps:
      charts.length > 0
        ? 'Every chart drawn on it is unchanged and still opens — a chart is a record of where children actually sat, and retiring the room does not move them.'
        : 'No chart has been applied on it, so nothing changes.',
    changes: [
      'It stops being offered for a new chart, and shows as retired where it appears.',
      ...(inForce
        ? [
            'The class is sitting on it right now. That chart goes on being the one in force, and the seating screen goes on showing it — retiring the room does not un-seat anybody.',
          ]
        : []),
    ],
  };
}

/** The copy starts without charts: they stay with the original. */
export function duplicateLayout(db: Db, layoutId: string, name: string): LayoutRecord {
  const { sectionId, gridCols, gridRows, items, seats } = requireLayout(db, layoutId);
  return inTransaction(db, () => {
    const copy = createLayout(db, { sectionId, name, gridCols, gridRows });
    for (const { id, label, ...item } of items) {
      const seatCount = seats.filter(({ itemId }) => itemId === id).length;
      addItem(db, copy.id, { ...item, seatCount, ...(label && { label }) });
    }
    return requireLayout(db, copy.id);
  });
}

interface NewItem {
  kind: ItemKind;
  col: number;
  row: number;
  width?: number;
  height?: number;
  rotation?: Rotation;
  label?: string;
  seatCount?: number;
}

export function addItem(db: Db, layoutId: string, given: NewItem): string {
  const layout = sql<LayoutSummary>(db, `${SUMMARY} WHERE id = ?`).get(layoutId);
  if (!layout) throw gone();
  assertClassYearOpen(db, layout.sectionId);
  const { kind, width = WIDTH_PER_KIND[kind], height = 1, rotation = 0, label = null, seatCount } = given;
  const item = { ...{ kind, width, height, rotation, label }, col: given.col, row: given.row };
  const itemId = randomUUID();
  const now = nowIso();
  inTransaction(db, () => {
    sql(
      db,
      `INSERT INTO layout_item
         (id, layout_id, kind, label, col, row, width, height, rotation, sort, created_at, updated_at)
       VALUES (:itemId, :layoutId, :kind, :label, :col, :row, :width, :height, :rotation,
               (SELECT coalesce(max(sort) + 1, 0) FROM layout_item WHERE layout_id = :layoutId), :now, :now)`,
    ).run({ ...item, itemId, layoutId, now });
    for (const seat of seatsForItem(item, seatCount))
      sql(
        db,
        `INSERT INTO seat (id, layout_id, item_id, seat_index, col, row, created_at, updated_at)
         VALUES (:id, :layoutId, :itemId, :seatIndex, :col, :row, :now, :now)`,
      ).run({ ...seat, id: randomUUID(), layoutId, itemId, now });
  });
  return itemId;
}

interface ItemChanges {
  col?: number;
  row?: number;
  rotation?: Rotation;
  label?: string | null;
}

/** Moves the seats along with the item, and keeps their ids. If the item is only rotated, its seats stay where they are. */
export function moveItem(db: Db, itemId: string, changes: ItemChanges): void {
  const stored = sql<LayoutItem>(
    db,
    'SELECT id, kind, label, col, row, width, rotation FROM layout_item WHERE id = ?',
  ).get(itemId);
  if (!stored) throw new SeatingStoreError('That item no longer exists.');
  const { col = stored.col, row = stored.row, rotation = stored.rotation } = changes;
  if (col < 0 || row < 0) throw new SeatingStoreError('An item cannot be moved off the canvas.');

  const moved = { ...stored, col, row, rotation, label: changes.label ?? stored.label };
  const now = nowIso();
  inTransaction(db, () => {
    sql(
      db,
      `UPDATE layout_item SET col = :col, row = :row, rotation = :rotation, label = :label, updated_at = :now
       WHERE id = :id`,
    ).run({ ...moved, now });
    const seats = sql<{ id: string }>(db, 'SELECT id FROM seat WHERE item_id = ? ORDER BY seat_index');
    const ids = seats.all(itemId).map(({ id }) => id);
    for (const [index, cell] of seatsForItem(moved, ids.length).entries())
      sql(db, 'UPDATE seat SET col = ?, row = ?, updated_at = ? WHERE id = ?').run(
        cell.col,
        cell.row,
        now,
        ids[index],
      );
  });
}

export function removeItem(db: Db, itemId: string): void {
  const used = sql(db, 'SELECT 1 FROM seat_assignment JOIN seat ON seat.id = seat_id WHERE item_id = ?');
  if (used.get(itemId))
    throw new SeatingStoreError(
      'Children have been seated here on a saved chart. Duplicate the layout and edit the copy, so the charts already recorded still describe the room they were made in.',
    );
  sql(db, 'DELETE FROM layout_item WHERE id = ?').run(itemId);
}
