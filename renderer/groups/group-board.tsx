import type { GroupSet } from '#shared/groups/replies';
import { ReasonedButton, RefusalHint } from '../common/buttons';
import { useMoving } from '../common/moving';

interface GroupBoardProps {
  set: GroupSet;
  nameOf: (member: { id: string; goesBy: string }) => string;
  onMove: (studentId: string, to: number) => void;
  /** Why the last move was refused. */
  refused: string | null;
}

/** The groups side by side. Names go from one to another, by pointer and by keyboard. */
export function GroupBoard({ set, nameOf, onMove, refused }: GroupBoardProps) {
  const moving = useMoving(
    onMove,
    set.groups.map((_, place) => place),
  );
  const held = set.groups.flatMap(({ members }) => members).find(({ id }) => id === moving.held);
  return (
    <>
      <p className="hint moving">
        Drag a name to move it, or press Enter on a name and then a group number.
        {held && (
          <>
            {' '}
            <b>Holding {nameOf(held)}</b> — choose a group.
          </>
        )}
      </p>
      <RefusalHint sentence={refused} />
      <div className="dealt">
        {set.groups.map(({ label, members }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a group is its number, and gets a new id with every move
          <section className="card" key={place} aria-label={label} {...moving.place(place)}>
            <header className="card-head">
              <ReasonedButton
                className="link"
                reason={held ? null : 'Pick a name up first, then press a group to move them into it.'}
                waitsForPress
                title={held && `Move ${nameOf(held)} here`}
                onClick={() => moving.putDown(place)}
              >
                {`${place + 1}. ${label}`}
              </ReasonedButton>
              <span className="hint">{members.length}</span>
            </header>
            <div className="chips">
              {members.map((member) => (
                <button type="button" className="chip" key={member.id} {...moving.thing(member.id)}>
                  {nameOf(member)}
                </button>
              ))}
              {members.length === 0 && <span className="hint">empty</span>}
            </div>
          </section>
        ))}
      </div>
    </>
  );
}
