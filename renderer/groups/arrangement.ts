import { useCallback, useRef, useState } from 'react';
import type { GroupSet, GroupsRosterEntry, PairConstraint } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';

/** The index of a group. Null stands for the children who are in no group. */
export type GroupPlace = number | null;

/** Returns the member ids of each group after a child has moved to `to`. */
export function afterMove(
  { groups }: Pick<GroupSet, 'groups'>,
  studentId: string,
  to: GroupPlace,
): string[][] {
  // If two records of a child were merged, the child can be in two groups. Only the first one counts.
  const placed = new Set([studentId]);
  return groups.map(({ members }, place) => {
    const others = members.map(({ id }) => id).filter((id) => !placed.has(id));
    for (const id of others) placed.add(id);
    return place === to ? [...others, studentId] : others;
  });
}

/** Returns the pairs that still share a group, though they should be kept apart. */
export const stillTogether = ({ groups }: GroupSet, pairs: readonly PairConstraint[]): PairConstraint[] =>
  pairs.filter(({ a, b }) =>
    groups.some(({ members }) => [a, b].every((id) => members.some((member) => member.id === id))),
  );

interface Move {
  setId: string;
  studentId: string;
  to: GroupPlace;
}

/**
 * Holds the grouping on screen. A move shows at once. To save it, the whole arrangement is sent. So each move waits for the
 * answer to the one before: otherwise it would be based on the old arrangement and undo that move.
 */
export function useArrangement(roster: readonly GroupsRosterEntry[]) {
  const [set, setAnswered] = useState<GroupSet | null>(null);
  const [onTheWay, setOnTheWay] = useState<readonly Move[]>([]);
  const latest = useRef(set);
  const last = useRef<Promise<unknown>>(Promise.resolve());

  const show = useCallback((next: GroupSet | null) => {
    latest.current = next;
    setAnswered(next);
  }, []);

  const move = useCallback(
    (studentId: string, to: GroupPlace): Promise<void> => {
      const made = { setId: latest.current?.id ?? '', studentId, to };
      setOnTheWay((others) => [...others, made]);
      const moved = last.current
        .then(async () => {
          const now = latest.current;
          if (now?.id !== made.setId) return;
          const groups = afterMove(now, studentId, to);
          const { set: after } = await invokeMain(IPC.groupsAdjust, { groupSetId: now.id, groups });
          if (latest.current?.id === after.id) show(after);
        })
        .finally(() => setOnTheWay((others) => others.filter((each) => each !== made)));
      last.current = moved.catch(() => {});
      return moved;
    },
    [show],
  );
  return { set: set && onTheWay.reduce((now, made) => shownAfter(now, made, roster), set), show, move };
}

/** Returns the set as it looks after a move. Members are in class order, as they will be in main's answer. */
function shownAfter(set: GroupSet, { setId, studentId, to }: Move, roster: readonly GroupsRosterEntry[]) {
  if (setId !== set.id) return set;
  const children = [...roster, ...set.groups.flatMap(({ members }) => members)];
  const eachOnce = [...new Map(children.map((child) => [child.id, child])).values()];
  const ids = afterMove(set, studentId, to);
  const groups = set.groups.map((group, place) => ({
    ...group,
    members: eachOnce.filter(({ id }) => ids[place]?.includes(id)),
  }));
  return { ...set, groups };
}
