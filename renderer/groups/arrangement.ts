import { useCallback, useRef, useState } from 'react';
import type { GroupSet, PairConstraint } from '#shared/groups/replies';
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

/**
 * The grouping on screen. Each move sends the whole arrangement, so moves wait for one another: one that was made from
 * what the screen showed before the last answer would undo the move before it.
 */
export function useArrangement() {
  const [set, setShown] = useState<GroupSet | null>(null);
  const latest = useRef(set);
  const moves = useRef<Promise<unknown>>(Promise.resolve());

  const show = useCallback((next: GroupSet | null) => {
    latest.current = next;
    setShown(next);
  }, []);

  const move = useCallback(
    (studentId: string, to: GroupPlace): Promise<void> => {
      const movedIn = latest.current?.id;
      const moved = moves.current.then(async () => {
        const now = latest.current;
        if (!now || now.id !== movedIn) return;
        const groups = afterMove(now, studentId, to);
        const { set: after } = await invokeMain(IPC.groupsAdjust, { groupSetId: now.id, groups });
        if (latest.current?.id === after.id) show(after);
      });
      moves.current = moved.catch(() => {});
      return moved;
    },
    [show],
  );
  return { set, show, move };
}
