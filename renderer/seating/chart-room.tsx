import { Pin, PinOff, X } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import type { SeatAssignment } from '#shared/seating/replies';
import { useMoving } from '../common/moving';
import { areaOf, NameOnSeat, Room, RoomFixtures } from '../common/room';
import { type Move, seatByArrow } from './moves';
import type { RoomProps } from './view';

interface ChartRoomProps extends Pick<RoomProps, 'roster' | 'layout' | 'facts' | 'nameOf'> {
  assignments: SeatAssignment[];
  /** Children whom a broken rule names. */
  flagged: ReadonlySet<string>;
  onMove: (move: Move) => void;
  /** What the last move was answered. */
  answer: ReactNode;
}

const TRAY = 'tray';
const idOf = (seatId: string) => `seat-${seatId}`;

/** The seats and those who sit on them, beside those who do not. Children go from one to the other by pointer and by key. */
export function ChartRoom({
  roster,
  layout,
  facts,
  nameOf,
  assignments,
  flagged,
  onMove,
  answer,
}: ChartRoomProps) {
  const childOn = new Map(assignments.map((each) => [each.seatId, each]));
  const seated = new Set(assignments.map(({ studentId }) => studentId));
  const standing = roster.filter(({ id }) => !seated.has(id));
  const moving = useMoving<string>((studentId, seatId) => {
    if (seatId !== TRAY) onMove({ to: 'seat', studentId, seatId });
    else if (seated.has(studentId)) onMove({ to: 'tray', studentId });
  });
  const held = moving.held === null ? null : (nameOf(moving.held) ?? '—');

  const focus = (id: string | undefined) => document.getElementById(id ?? '')?.focus();
  /** Escape lets go; the arrow keys lead from seat to seat, and on to the tray beside them. */
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key } = event;
    if (key === 'Escape' && moving.held !== null) moving.hold(moving.held);
    else if (key.startsWith('Arrow')) {
      const from = layout.seats.find(({ id }) => idOf(id) === document.activeElement?.id);
      const chips = [...event.currentTarget.querySelectorAll<HTMLElement>('.tray .chip')];
      const chip = chips.indexOf(document.activeElement as HTMLElement);
      if (from) {
        const to = seatByArrow(key, from, layout.seats);
        if (to) focus(idOf(to.id));
        else if (key === 'ArrowRight') chips[0]?.focus();
      } else if (chip >= 0) {
        const free = layout.seats.find(({ id }) => !childOn.has(id)) ?? layout.seats[0];
        if (key === 'ArrowLeft') focus(free && idOf(free.id));
        else chips[chip + (key === 'ArrowUp' ? -1 : 1)]?.focus();
      } else return;
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <section aria-label={layout.name} onKeyDown={onKeyDown}>
      <p className="hint moving">
        Drag a name onto a seat, or press Enter on a name and then Enter on the seat.
        {held !== null && (
          <>
            {' '}
            <b>Holding {held}</b> — choose a seat.
          </>
        )}
      </p>
      {answer}
      <div className="room-and-tray">
        <Room layout={layout} className={held !== null || moving.dragging ? 'holding' : ''}>
          <RoomFixtures items={layout.items} />
          {layout.seats.map((seat) => {
            const child = childOn.get(seat.id);
            const name = child && (nameOf(child.studentId) ?? '—');
            const { isFront, isAisle, isNearDoor } = facts.get(seat.id) ?? {};
            const traits = [isFront && 'front', isAisle && 'aisle', isNearDoor && 'by the door'];
            const looks = [
              'place',
              isFront && 'front',
              !child && 'free',
              child && flagged.has(child.studentId) && 'broken',
            ];
            return (
              <div
                key={seat.id}
                className={looks.filter(Boolean).join(' ')}
                style={areaOf(seat)}
                {...moving.place(seat.id)}
              >
                <button
                  type="button"
                  className="seat"
                  title={traits.filter(Boolean).join(' · ')}
                  aria-label={name ?? `Free seat in row ${seat.row + 1}, column ${seat.col + 1}`}
                  {...(child && moving.thing(child.studentId))}
                  id={idOf(seat.id)}
                  onClick={() => {
                    if (!moving.putDown(seat.id) && child) moving.hold(child.studentId);
                  }}
                >
                  {name && <NameOnSeat>{name}</NameOnSeat>}
                </button>
                {child?.pinned && <Pin className="icon" aria-hidden="true" />}
                {child && (
                  <div className="seat-tools">
                    <button
                      type="button"
                      aria-label={`${child.pinned ? 'Unpin' : 'Pin'} ${name}`}
                      title={child.pinned ? 'Pinned — shuffle leaves them here' : 'Pin in place'}
                      onClick={() => onMove({ to: 'pin', studentId: child.studentId, pinned: !child.pinned })}
                    >
                      {child.pinned ? (
                        <PinOff className="icon" aria-hidden="true" />
                      ) : (
                        <Pin className="icon" aria-hidden="true" />
                      )}
                    </button>
                    <button
                      type="button"
                      aria-label={`Move ${name} to the tray`}
                      onClick={() => {
                        // The button goes with the child.
                        focus(idOf(seat.id));
                        onMove({ to: 'tray', studentId: child.studentId });
                      }}
                    >
                      <X className="icon" aria-hidden="true" />
                    </button>
                  </div>
                )}
              </div>
            );
          })}
        </Room>
        <section className="tray" {...(moving.dragging && moving.place(TRAY))}>
          <h2>Not seated ({standing.length})</h2>
          {standing.length === 0 && <p className="hint">Everyone has a seat.</p>}
          {standing.map(({ id, present }) => (
            <button type="button" className="chip" key={id} {...moving.thing(id)}>
              {nameOf(id)}
              {!present && <small> · absent</small>}
            </button>
          ))}
        </section>
      </div>
    </section>
  );
}
