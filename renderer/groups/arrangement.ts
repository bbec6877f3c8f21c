import { useCallback, useRef, useState } from 'react';
import type { GroupSet, GroupsRosterEntry, PairConstraint } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import { invokeMain } from '../common/client';

/** The place of a group, or of those who are in none. */
export type GroupPlace = number | null;

/** Who is in which group once one child has gone to this place. */
export function afterMove(
  { groups }: Pick<GroupSet, 'groups'>,
  studentId: string,
  to: GroupPlace,
): string[][] {
  // Two records that became one child can have left that child in two groups. The first one counts.
  const placed = new Set([studentId]);
  return groups.map(({ members }, place) => {
    const others = members.map(({ id }) => id).filter((id) => !placed.has(id));
    for (const id of others) placed.add(id);
    return place === to ? [...others, studentId] : others;
  });
}

/** Of the pairs that were to be kept apart, those that still share a group. */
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
 * The grouping on screen. A move shows at once, and is then sent with the whole arrangement. So moves wait for one another:
 * one that was made from what main had before the last answer would undo the move before it.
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

/** In the order of the class, as main will have it. */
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
