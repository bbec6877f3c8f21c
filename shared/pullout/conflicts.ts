import { type DayItem, minutesOf, type TimeSpan } from '../schedule/day';
import { byLocale, byText } from '../text/order';
import type { BlockLoad, MissedBlock, OutNowRow, PulloutOccurrence, WorstBlock } from './replies';

/** Computes which lessons lose children to pull-outs, what one child misses, and who is out at a given time. */

export type Block = Pick<DayItem, 'id' | 'label' | 'start' | 'end' | 'subjectId'>;

/** A session that only touches the block does not overlap it. */
export const overlaps = (session: TimeSpan, block: TimeSpan): boolean =>
  minutesOf(session.start) < minutesOf(block.end) && minutesOf(block.start) < minutesOf(session.end);

/** Lists each child once, even if they are in several of the sessions. */
export const childrenOf = (sessions: readonly PulloutOccurrence[]): string[] => [
  ...new Set(sessions.flatMap(({ studentIds }) => studentIds)),
];

const during = (occurrences: readonly PulloutOccurrence[], date: string, block: TimeSpan) =>
  occurrences.filter((session) => session.date === date && overlaps(session, block));

export function blockLoads(
  date: string,
  blocks: readonly Block[],
  occurrences: readonly PulloutOccurrence[],
): BlockLoad[] {
  return blocks.map(({ id: blockId, label: blockLabel, start, end }) => {
    const hits = during(occurrences, date, { start, end });
    const kinds = new Map(hits.map(({ kind, name }) => [`${kind} ${name}`, { kind, name }]));
    const byKind = [...kinds.values()].map(({ kind, name }) => ({
      kind,
      name,
      studentIds: childrenOf(hits.filter((hit) => hit.kind === kind && hit.name === name)),
    }));
    return { date, blockId, blockLabel, start, end, studentIds: childrenOf(hits), byKind };
  });
}

export const mostFirst = (a: { count: number; name: string }, b: typeof a): number =>
  b.count - a.count || byLocale(a.name, b.name);

/** Sorted by the number of children who are out, then by date and time. */
export function worstBlocks(loads: readonly BlockLoad[], limit?: number): WorstBlock[] {
  return loads
    .filter(({ studentIds }) => studentIds.length > 0)
    .map(({ studentIds, byKind, ...block }) => ({
      ...block,
      studentsOut: studentIds.length,
      breakdown: byKind
        .map((each) => ({ kind: each.kind, name: each.name, count: each.studentIds.length }))
        .sort(mostFirst),
    }))
    .sort((a, b) => b.studentsOut - a.studentsOut || byText(a.date, b.date) || byText(a.start, b.start))
    .slice(0, limit);
}

export function missedBlocks(
  studentId: string,
  days: readonly { date: string; blocks: readonly Block[] }[],
  occurrences: readonly PulloutOccurrence[],
): MissedBlock[] {
  const own = occurrences.filter(({ studentIds }) => studentIds.includes(studentId));
  const missed = new Map<string, MissedBlock>();
  for (const { date, blocks } of days) {
    for (const block of blocks) {
      const hits = during(own, date, block);
      if (hits.length === 0) continue;
      const { times = 0, minutes = 0, causes = [] } = missed.get(block.id) ?? {};
      missed.set(block.id, {
        blockId: block.id,
        blockLabel: block.label,
        subjectId: block.subjectId ?? null,
        times: times + 1,
        minutes: minutes + unionMinutes(hits, block),
        causes: [...new Set([...causes, ...hits.map(({ name }) => name)])].sort(),
      });
    }
  }
  return [...missed.values()].sort(
    (a, b) => b.times - a.times || b.minutes - a.minutes || byLocale(a.blockLabel, b.blockLabel),
  );
}

/** Returns how many minutes of the block are taken by at least one session. */
export function unionMinutes(sessions: readonly TimeSpan[], block: TimeSpan): number {
  let countedTo = minutesOf(block.start);
  let total = 0;
  for (const session of sessions.toSorted((a, b) => byText(a.start, b.start))) {
    const start = Math.max(minutesOf(session.start), countedTo);
    const end = Math.min(minutesOf(session.end), minutesOf(block.end));
    if (end <= start) continue;
    total += end - start;
    countedTo = end;
  }
  return total;
}

/** The child who is back first comes first. A child in two sessions at once is listed with the one that began first. */
export function outAt(occurrences: readonly PulloutOccurrence[], date: string, time: string): OutNowRow[] {
  const now = minutesOf(time);
  const out = new Map<string, OutNowRow>();
  for (const { date: on, start, end, name, kind, location, studentIds } of occurrences) {
    if (on !== date || now < minutesOf(start) || now >= minutesOf(end)) continue;
    for (const studentId of studentIds) {
      if (!out.has(studentId)) out.set(studentId, { studentId, name, kind, location, back: end });
    }
  }
  return [...out.values()].sort((a, b) => byText(a.back, b.back));
}
