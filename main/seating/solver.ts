import type { ConstraintKind } from '#shared/groups/kinds';
import type { SeatFact } from '#shared/seating/replies';
import { type RandomSource, shuffle } from '../groups';
import { needSatisfied, type Rules } from './rules';

/** Seats a class so that all rules are met, if that is possible. Does not use the database. */

export interface SeatingRequest extends Rules {
  /** If there are more children than seats, the last ones get none. */
  studentIds: string[];
  seats: SeatFact[];
  /** The seats of the pinned children. They keep them, even if that breaks a rule. */
  pinned?: ReadonlyMap<string, string>;
}

export interface Seating {
  ok: boolean;
  /** The seat id for each student id. */
  seating: Map<string, string>;
  unseated: string[];
}

/** How many placements are tried before the search gives up. */
export const NODE_BUDGET = 200_000;

/**
 * After a bad start, a search may never find a solution. So the budget is divided among this many searches with new random
 * orders.
 */
const STARTS = 40;

export function arrangeSeats(request: SeatingRequest, rng: RandomSource): Seating {
  const seatIds = request.seats.map(({ id }) => id);
  const { held, childIds, unseated } = whoSits(request);
  const heldSeats = [...held.values()].map((seatId) => seatIds.indexOf(seatId));
  const places = search(inNumbers(request, childIds), heldSeats, rng);
  return {
    ok: places !== null,
    seating: new Map(places?.map((seat, child) => [childIds[child] as string, seatIds[seat] as string])),
    unseated,
  };
}

/** Decides which children get a seat. Those with a pinned seat come first in `childIds`. */
function whoSits({ studentIds, seats, pinned = new Map() }: SeatingRequest) {
  const held = new Map([...pinned].filter(([, seatId]) => seats.some(({ id }) => id === seatId)));
  const waiting = studentIds.filter((id) => !held.has(id));
  const toPlace = waiting.slice(0, seats.length - held.size);
  return { held, childIds: [...held.keys(), ...toPlace], unseated: waiting.slice(toPlace.length) };
}

/** Leaves out the rules about children who have left the class or get no seat. */
export function rulesInForce(request: SeatingRequest): Rules {
  const seated = new Set(whoSits(request).childIds);
  return {
    pairs: request.pairs.filter(({ a, b }) => seated.has(a) && seated.has(b)),
    needs: request.needs.filter(({ studentId }) => seated.has(studentId)),
  };
}

/**
 * The request with numbers in place of ids. A number is a position in the list of children or seats. This makes the search
 * fast enough to try a hundred thousand placements.
 */
interface Puzzle {
  /** For each seat, the seats next to it. */
  neighbours: number[][];
  /** For each child, the rules about that child. */
  rules: {
    apartFrom: number[];
    togetherWith: number[];
    /** For each seat, whether it meets all needs of this child. */
    suits: boolean[];
    weight: number;
  }[];
}

function inNumbers(request: SeatingRequest, childIds: string[]): Puzzle {
  const { seats } = request;
  const { pairs, needs } = rulesInForce(request);
  const partnersOf = (child: string, kind: ConstraintKind) => {
    const own = pairs.filter((pair) => pair.kind === kind && (pair.a === child || pair.b === child));
    return [...new Set(own.map(({ a, b }) => childIds.indexOf(a === child ? b : a)))];
  };
  const seatIds = seats.map(({ id }) => id);
  return {
    neighbours: seats.map((seat) => seat.neighbours.map((id) => seatIds.indexOf(id))),
    rules: childIds.map((child) => {
      const apartFrom = partnersOf(child, 'keep-apart');
      const togetherWith = partnersOf(child, 'keep-together');
      const own = needs.filter(({ studentId }) => studentId === child);
      return {
        ...{ apartFrom, togetherWith },
        suits: seats.map((seat) => own.every(({ kind }) => needSatisfied(kind, seat))),
        weight: 2 * own.length + apartFrom.length + togetherWith.length,
      };
    }),
  };
}

const NOWHERE = -1;

/**
 * Returns the seat of each child, or null if no solution was found. `held` has the pinned seats, which belong to the first
 * children.
 */
function search({ neighbours, rules }: Puzzle, held: number[], rng: RandomSource): number[] | null {
  const seatOf = rules.map((_, child) => held[child] ?? NOWHERE);
  const isTaken = neighbours.map((_, seat) => held.includes(seat));
  const free = [...neighbours.keys()].filter((seat) => !isTaken[seat]);
  const toPlace = [...rules.keys()].slice(held.length);

  /**
   * Returns the order in which children are placed: those with the most rules first, each followed at once by the children
   * who must sit with them.
   */
  const inTurn = () => {
    const turns = new Set<number>();
    const follow = (child: number) => {
      if (child < held.length || turns.has(child)) return;
      turns.add(child);
      rules[child]?.togetherWith.forEach(follow);
    };
    for (const child of held.keys()) rules[child]?.togetherWith.forEach(follow);
    const weightOf = (child: number) => rules[child]?.weight ?? 0;
    shuffle(toPlace, rng)
      .sort((a, b) => weightOf(b) - weightOf(a))
      .forEach(follow);
    return [...turns];
  };

  let triesLeft = 0;
  const placeFrom = (turns: number[], at: number): boolean => {
    const child = turns[at];
    const own = rules[child ?? NOWHERE];
    if (child === undefined || !own) return true;
    const besideAny = (children: number[]) =>
      children.flatMap((other) => neighbours[seatOf[other] as number] ?? []);
    const tooClose = besideAny(own.apartFrom);
    const partners = own.togetherWith.filter((partner) => seatOf[partner] !== NOWHERE);
    const close = besideAny(partners);
    const someToCome = partners.length < own.togetherWith.length;

    const open = shuffle(
      free.filter((seat) => !isTaken[seat]),
      rng,
    );
    if (partners.length > 0) open.sort((a, b) => Number(close.includes(b)) - Number(close.includes(a)));
    for (const seat of open) {
      triesLeft -= 1;
      if (triesLeft < 0) return false;
      if (!own.suits[seat] || tooClose.includes(seat)) continue;
      const around = neighbours[seat] ?? [];
      if (!partners.every((partner) => around.includes(seatOf[partner] as number))) continue;
      if (someToCome && around.every((other) => isTaken[other])) continue;
      seatOf[child] = seat;
      isTaken[seat] = true;
      if (placeFrom(turns, at + 1)) return true;
      seatOf[child] = NOWHERE;
      isTaken[seat] = false;
    }
    return false;
  };

  for (let start = 0; start < STARTS; start += 1) {
    triesLeft = NODE_BUDGET / STARTS;
    if (placeFrom(inTurn(), 0)) return seatOf;
    // The budget is not used up, so all placements were tried. Another start would find nothing either.
    if (triesLeft >= 0) return null;
  }
  return null;
}
