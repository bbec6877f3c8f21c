import type { GroupSet, GroupsRosterEntry } from '#shared/groups/replies';
import { ReasonedButton, RefusalHint } from '../common/buttons';
import { useMoving } from '../common/moving';
import type { GroupPlace } from './arrangement';

type Member = Pick<GroupsRosterEntry, 'id' | 'goesBy'>;

interface GroupBoardProps {
  set: GroupSet;
  /** The class today. Children who came late or are new are in no group yet. */
  roster: GroupsRosterEntry[];
  nameOf: (member: Member) => string;
  onMove: (studentId: string, to: GroupPlace) => void;
  /** Why the last move was refused. */
  refused: string | null;
}

/** Shows the groups side by side, followed by the children who are in none. Names can be moved by mouse and by keyboard. */
export function GroupBoard({ set, roster, nameOf, onMove, refused }: GroupBoardProps) {
  const grouped = set.groups.flatMap(({ members }) => members);
  const isGrouped = (studentId: string) => grouped.some(({ id }) => id === studentId);
  const others = roster.filter(({ id }) => !isGrouped(id));
  const absent = new Set(others.filter(({ present }) => !present).map(({ id }) => id));
  const moving = useMoving<GroupPlace>(
    (studentId, to) => {
      if (to !== null || isGrouped(studentId)) onMove(studentId, to);
    },
    set.groups.map((_, place) => place),
  );
  const held = [...grouped, ...others].find(({ id }) => id === moving.held);
  const places: { place: GroupPlace; label: string; members: Member[]; nobody: string }[] = [
    ...set.groups.map(({ label, members }, place) => ({ place, label, members, nobody: 'empty' })),
    { place: null, label: 'In no group', members: others, nobody: 'Everyone is in a group.' },
  ];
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
        {places.map(({ place, label, members, nobody }) => (
          // The key is the group's place, because every move gives all groups new ids.
          <section className="card" key={place} aria-label={label} {...moving.place(place)}>
            <header className="card-head">
              <ReasonedButton
                className="link"
                reason={held ? null : 'Pick a name up first, then press a group to move them into it.'}
                waitsForPress
                title={held && `Move ${nameOf(held)} here`}
                onClick={() => moving.putDown(place)}
              >
                {place === null ? label : `${place + 1}. ${label}`}
              </ReasonedButton>
              <span className="hint">{members.length}</span>
            </header>
            <div className="chips">
              {members.map((member) => (
                <button type="button" className="chip" key={member.id} {...moving.thing(member.id)}>
                  {nameOf(member)}
                  {absent.has(member.id) && <small> · absent</small>}
                </button>
              ))}
              {members.length === 0 && <span className="hint">{nobody}</span>}
            </div>
          </section>
        ))}
      </div>
    </>
  );
}
