import { type ItemKind, SEATS_PER_KIND } from '#shared/seating/kinds';
import type { LayoutItem, Seat, SeatFact } from '#shared/seating/replies';
import type { Block, Cell } from '#shared/seating/room';

/** What a seat is like and who sits beside it. All of it follows from where things stand, so nothing is stored. */

interface RoomLayout {
  gridCols: number;
  gridRows: number;
  items: LayoutItem[];
  seats: Pick<Seat, 'id' | 'itemId' | 'col' | 'row'>[];
}

/** In steps on the grid, from the middle of a door. */
export const DOOR_RADIUS = 3;

/** From left to right along the width of the item, then on the next row back. */
export function seatsForItem(
  { col, row, width, kind }: Cell & { width: number; kind: ItemKind },
  count = SEATS_PER_KIND[kind],
): (Cell & { seatIndex: number })[] {
  const perRow = Math.max(width, 1);
  return Array.from({ length: count }, (_, seatIndex) => ({
    seatIndex,
    col: col + (seatIndex % perRow),
    row: row + Math.floor(seatIndex / perRow),
  }));
}

/** The last row of the front third. Rows without seats do not count. */
export function frontRowLimit({ seats }: Pick<RoomLayout, 'seats'>): number {
  const rows = [...new Set(seats.map(({ row }) => row))].sort((a, b) => a - b);
  return rows[Math.ceil(rows.length / 3) - 1] ?? 0;
}

export const walkingDistance = (a: Cell, b: Cell) => Math.abs(a.col - b.col) + Math.abs(a.row - b.row);

export const doorCentre = ({ col, row, width, height }: Block): Cell => ({
  col: col + Math.floor(width / 2),
  row: row + Math.floor(height / 2),
});

/** By the id of the seat, in the order of the seats. */
export function seatFacts(layout: RoomLayout): Map<string, SeatFact> {
  const { seats } = layout;
  const frontLimit = frontRowLimit(layout);
  const doors = layout.items.filter(({ kind }) => kind === 'door').map(doorCentre);
  const cellOf = ({ col, row }: Cell) => `${col},${row}`;
  const taken = new Set(seats.map(cellOf));
  const isFree = (col: number, row: number) => !taken.has(cellOf({ col, row }));

  return new Map(
    seats.map((seat) => {
      const { id, itemId, col, row } = seat;
      // Two desks can share a square.
      const isBeside = (other: Cell & { itemId: string }) =>
        other !== seat && (other.itemId === itemId || walkingDistance(other, seat) <= 1);
      return [
        id,
        {
          ...{ id, itemId, col, row },
          isFront: row <= frontLimit,
          isAisle: isFree(col - 1, row) || isFree(col + 1, row),
          isNearDoor: doors.some((door) => walkingDistance(door, seat) <= DOOR_RADIUS),
          neighbours: seats.filter(isBeside).map((other) => other.id),
        },
      ];
    }),
  );
}
