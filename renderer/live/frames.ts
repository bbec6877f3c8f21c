import type { GroupOfSet } from '#shared/groups/replies';
import type { PresentationSurfaceId } from '#shared/live/kinds';
import { BLANK_FRAME, type PresentationFrame } from '#shared/live/surfaces';
import { faceFor, formatClock, readingOf, type TimerState, visualFor } from '#shared/live/timer';
import { DEFAULT_MINUTES, type Lesson, standing } from './lesson';

/**
 * Returns what the projector shows of the lesson at this moment. Null while that is still loading, and for a surface that
 * does not show the lesson, such as "groups".
 */
export function frameFor(
  surface: PresentationSurfaceId,
  lesson: Lesson,
  timer: TimerState,
  moment: number,
): PresentationFrame | null {
  const { elapsed, remaining, fraction, clock } = readingOf(timer, moment);
  const { className, profile, nowNext, board, arriving } = lesson;
  switch (surface) {
    case 'blank':
      return BLANK_FRAME;
    case 'timer':
      return {
        ...{ surface, label: timer.label, clock, remainingMs: remaining, elapsedMs: elapsed, fraction },
        ...{ face: faceFor(fraction), visual: visualFor(profile), running: timer.running, mode: timer.mode },
      };
    case 'now-next': {
      if (arriving) return null;
      const { now, next } = nowNext ?? { now: null, next: null };
      return {
        surface,
        sectionName: className,
        now: now && { label: now.label, end: now.end },
        next: next && { label: next.label, start: next.start },
      };
    }
    case 'rotation-board': {
      if (arriving) return null;
      const { cells, waiting } = standing(lesson);
      return {
        ...{ surface, title: 'Stations', sectionName: className },
        ...{ position: board?.position ?? 0, minutes: board?.minutes ?? DEFAULT_MINUTES },
        clock: timer.running ? formatClock(remaining) : null,
        cells: cells.map(({ station, group }) => ({ stationName: station.name, ...onWall(group) })),
        waiting: waiting.map(onWall),
      };
    }
    default:
      return null;
  }
}

/** Shows only the names that the children go by, and nothing else about them. */
const onWall = (group: GroupOfSet | null) => ({
  groupLabel: group?.label ?? null,
  names: group?.members.map(({ goesBy }) => goesBy) ?? [],
});
