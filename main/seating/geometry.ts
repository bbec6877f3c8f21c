import { type ItemKind, SEATS_PER_KIND } from '#shared/seating/kinds';
import type { LayoutItem, Seat, SeatFact } from '#shared/seating/replies';
import type { Block, Cell } from '#shared/seating/room';

/**
 * Calculates what each seat is like, for example whether it is near the door, and which seats are next to it. This follows
 * from the positions of the furniture, so it is not stored.
 */

interface RoomLayout {
  gridCols: number;
  gridRows: number;
  items: LayoutItem[];
  seats: Pick<Seat, 'id' | 'itemId' | 'col' | 'row'>[];
}

/** A seat is near the door if it is at most this many steps on the grid away from the door's middle. */
export const DOOR_RADIUS = 3;

/** Places the seats from left to right along the width of the item, and then in the next row behind. */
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

/** Returns the last row of the front third. Rows without seats do not count. */
export function frontRowLimit({ seats }: Pick<RoomLayout, 'seats'>): number {
  const rows = [...new Set(seats.map(({ row }) => row))].sort((a, b) => a - b);
  return rows[Math.ceil(rows.length / 3) - 1] ?? 0;
}

export const walkingDistance = (a: Cell, b: Cell) => Math.abs(a.col - b.col) + Math.abs(a.row - b.row);

export const doorCentre = ({ col, row, width, height }: Block): Cell => ({
  col: col + Math.floor(width / 2),
  row: row + Math.floor(height / 2),
});

/** The keys are the seat ids, in the order of the seats. */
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
      // Compares the seats themselves, not their positions: two desks can be on the same cell.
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
