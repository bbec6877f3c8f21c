import type { ConstraintKind } from '#shared/groups/kinds';
import type { SeatFact } from '#shared/seating/replies';
import { type RandomSource, shuffle } from '../groups';
import { needSatisfied, type Rules } from './rules';

/** Seats a class so that every rule holds, or finds no way to. It reads and writes nothing. */

export interface SeatingRequest extends Rules {
  /** When there are more children than seats, the last ones are left over. */
  studentIds: string[];
  seats: SeatFact[];
  /** The seat of each child who stays there, whatever the rules say. */
  pinned?: ReadonlyMap<string, string>;
}

export interface Seating {
  ok: boolean;
  /** The seat of each child. */
  seating: Map<string, string>;
  unseated: string[];
}

/** How many placements are tried before it gives up. */
export const NODE_BUDGET = 200_000;

/** A search that begins badly can lose itself for good, so the budget is spread over this many fresh ones. */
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

/** Those who are held come first. */
function whoSits({ studentIds, seats, pinned = new Map() }: SeatingRequest) {
  const held = new Map([...pinned].filter(([, seatId]) => seats.some(({ id }) => id === seatId)));
  const waiting = studentIds.filter((id) => !held.has(id));
  const toPlace = waiting.slice(0, seats.length - held.size);
  return { held, childIds: [...held.keys(), ...toPlace], unseated: waiting.slice(toPlace.length) };
}

/** The rules that count: about one who has left the class, or for whom there is no seat, none does. */
export function rulesInForce(request: SeatingRequest): Rules {
  const seated = new Set(whoSits(request).childIds);
  return {
    pairs: request.pairs.filter(({ a, b }) => seated.has(a) && seated.has(b)),
    needs: request.needs.filter(({ studentId }) => seated.has(studentId)),
  };
}

/** Children and seats by their place in a list: a search looks at a hundred thousand places in a blink. */
interface Puzzle {
  /** By seat. */
  neighbours: number[][];
  /** By child. */
  rules: {
    apartFrom: number[];
    togetherWith: number[];
    /** By seat: whether it meets all that this child needs. */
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

/** The seat of each child, or null. Those who are held come first, and stay. */
function search({ neighbours, rules }: Puzzle, held: number[], rng: RandomSource): number[] | null {
  const seatOf = rules.map((_, child) => held[child] ?? NOWHERE);
  const isTaken = neighbours.map((_, seat) => held.includes(seat));
  const free = [...neighbours.keys()].filter((seat) => !isTaken[seat]);
  const toPlace = [...rules.keys()].slice(held.length);

  /** The hardest first, each followed at once by those who must sit with them. */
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
    // Everything was tried: another start would find nothing, either.
    if (triesLeft >= 0) return null;
  }
  return null;
}
