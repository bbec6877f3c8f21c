import type { SeatFact } from '#shared/seating/replies';
import { type RandomSource, shuffle } from '../groups/random';
import { seatFacts, seatsForItem } from './geometry';
import { needSatisfied } from './rules';
import type { SeatingRequest } from './solver';

/** Builds rows of tables with an aisle between them, and a door at the back on the left. */
export function roomOfTables(rows: number, perRow: number, seatsEach: number): SeatFact[] {
  const tables = Array.from({ length: rows * perRow }, (_, index) => ({
    ...{ id: `t${index}`, kind: 'table' as const, label: null, rotation: 0 as const, sort: index },
    ...{ width: seatsEach, height: 1 },
    col: (index % perRow) * (seatsEach + 1),
    row: 2 * Math.floor(index / perRow),
  }));
  const door = { ...(tables[0] as (typeof tables)[0]), id: 'door', kind: 'door' as const, width: 1, col: 0 };
  const facts = seatFacts({
    gridCols: 16,
    gridRows: 12,
    items: [...tables, { ...door, row: 2 * rows - 1 }],
    seats: tables.flatMap((table) =>
      seatsForItem(table, seatsEach).map(({ seatIndex, col, row }) => ({
        ...{ id: `${table.id}.${seatIndex}`, itemId: table.id, col, row },
      })),
    ),
  });
  return [...facts.values()];
}

interface HowMany {
  together: number;
  apart: number;
  needs: number;
  pinned: number;
}

/** Builds a class that fills the room. All of its rules can be met, because they are taken from a random seating. */
export function solvableClass(
  seats: SeatFact[],
  howMany: HowMany,
  rng: RandomSource,
): Required<SeatingRequest> {
  const studentIds = seats.map((_, index) => `c${index}`);
  const seated = shuffle(studentIds, rng);
  const childOn = new Map(seats.map(({ id }, index) => [id, seated[index] as string]));
  const child = ({ id }: { id: string }) => childOn.get(id) as string;
  const some = <T>(list: T[], count: number) => shuffle(list, rng).slice(0, count);

  const couples = seats.flatMap((a, index) => seats.slice(index + 1).map((b) => ({ a, b })));
  const beside = couples.filter(({ a, b }) => a.neighbours.includes(b.id));
  const apart = couples.filter(({ a, b }) => !a.neighbours.includes(b.id));
  const kinds = ['needs-front', 'needs-aisle', 'needs-door'] as const;
  const met = seats.flatMap((seat) =>
    kinds.filter((kind) => needSatisfied(kind, seat)).map((kind) => ({ studentId: child(seat), kind })),
  );
  return {
    studentIds,
    seats,
    pairs: [
      ...some(beside, howMany.together).map(({ a, b }) => ({
        ...{ a: child(a), b: child(b), kind: 'keep-together' as const },
      })),
      ...some(apart, howMany.apart).map(({ a, b }) => ({
        ...{ a: child(a), b: child(b), kind: 'keep-apart' as const },
      })),
    ],
    needs: some(met, howMany.needs),
    pinned: new Map(some(seats, howMany.pinned).map((seat) => [child(seat), seat.id])),
  };
}
