/*
 * Times the seat solver on many random classes that can be seated, then the solver and the
 * diagnosis on one class that cannot. One random generator is passed through all of it, so adding
 * or moving a call can change the classes that later calls get.
 */
import { diagnose } from '../main/seating/diagnosis';
import { arrangeSeats } from '../main/seating/solver';
import { roomOfTables, solvableClass } from '../main/seating/testing';
import { randomFrom } from '../sample/random';
import { type Figure, median } from './figure';

const CLASSES = 500;

/** Measures full rooms of 32. Most can be seated. One cannot: five friends must be kept apart at only four tables. */
export default function seating(): Figure[] {
  const rng = randomFrom('seating').next;
  const pairs = roomOfTables(4, 4, 2);
  // Each class is solved once, and making it is not timed. Sorting puts the 95th percentile at
  // index 475 of 500, the 476th shortest time.
  const times = Array.from({ length: CLASSES }, () => {
    const request = solvableClass(pairs, { together: 6, apart: 6, needs: 6, pinned: 4 }, rng);
    return median(1, () => void arrangeSeats(request, rng));
  }).sort((a, b) => a - b);

  // Four tables of eight also make 32 seats. This class can be seated until the pairs below are
  // added.
  const tables = solvableClass(roomOfTables(2, 2, 8), { together: 0, apart: 2, needs: 6, pinned: 0 }, rng);
  const friends = tables.studentIds.slice(0, 5);
  // Pairs each friend with those after them, so no pair comes twice: 4 + 3 + 2 + 1 = 10. With four
  // tables, two of the five must share one, which breaks a pair.
  const apart = friends.flatMap((a, index) =>
    friends.slice(index + 1).map((b) => ({ a, b, kind: 'keep-apart' as const })),
  );
  const impossible = { ...tables, pairs: [...tables.pairs, ...apart] };
  return [
    {
      what: 'Seating 32 children with 12 pairs, 6 needs and 4 pins, 95th percentile',
      value: times[Math.floor(CLASSES * 0.95)] ?? 0,
      yardstick: {
        what: 'with no rules',
        value: median(100, () => void arrangeSeats({ ...tables, pairs: [], needs: [] }, rng)),
      },
      mark: { atMost: 100 },
    },
    {
      what: 'Saying why 32 children cannot be seated',
      value: median(5, () => void diagnose(impossible, rng, (id) => id)),
      yardstick: { what: 'finding no way', value: median(5, () => void arrangeSeats(impossible, rng)) },
      mark: { atMost: 2000 },
    },
  ];
}
