import type { SeatAssignment } from '#shared/seating/replies';
import type { Cell } from '#shared/seating/room';
import { cellByArrow } from '../common/moving';
import { shareOf } from '../common/room-plan';

/** A change that the teacher makes to a chart by hand. */
export type Move =
  | { to: 'seat'; studentId: string; seatId: string }
  | { to: 'tray'; studentId: string }
  | { to: 'pin'; studentId: string; pinned: boolean };

/**
 * Returns the seats after a move. If the new seat is taken, the two children swap. A child who came from the tray has no
 * seat to swap, so the other one goes to the tray.
 */
export function afterMove(assignments: SeatAssignment[], move: Move): SeatAssignment[] {
  const { studentId } = move;
  if (move.to === 'pin')
    return assignments.map((each) =>
      each.studentId === studentId ? { ...each, pinned: move.pinned } : each,
    );
  const others = assignments.filter((each) => each.studentId !== studentId);
  if (move.to === 'tray') return others;

  const { seatId } = move;
  const former = assignments.find((each) => each.studentId === studentId);
  const occupant = others.find((each) => each.seatId === seatId);
  return [
    ...others.filter((each) => each !== occupant),
    { seatId, studentId, pinned: false },
    ...(occupant && former ? [{ ...occupant, seatId: former.seatId, pinned: false }] : []),
  ];
}

/** Returns the nearest seat in the direction of an arrow key. Seats straight ahead are preferred. */
export function seatByArrow<Seat extends Cell>(
  key: string,
  from: Seat,
  seats: readonly Seat[],
): Seat | undefined {
  const step = cellByArrow(key, { col: 1, row: 1 });
  if (!step) return undefined;
  const [right, down] = [step.col - 1, step.row - 1];
  const columnOf = (seat: Seat) => {
    const { place, among } = shareOf(seats, seat);
    return seat.col + place / among;
  };
  const distance = (seat: Seat) => {
    const [across, along] = [columnOf(seat) - columnOf(from), seat.row - from.row];
    const ahead = across * right + along * down;
    const aside = Math.abs(across * down) + Math.abs(along * right);
    return ahead > 0 ? ahead + 3 * aside : Number.POSITIVE_INFINITY;
  };
  return seats
    .filter((seat) => distance(seat) < Number.POSITIVE_INFINITY)
    .sort((a, b) => distance(a) - distance(b))[0];
}
