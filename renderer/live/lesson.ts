import type { GroupOfSet, GroupSetSummary } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import type { RotationBoard, Station } from '#shared/live/replies';
import { arrangement } from '#shared/live/rotation';
import { toldApartInClass } from '#shared/roster/names';
import { type NowNextResult, nowNextForDay } from '#shared/schedule/day';
import { counted } from '#shared/text/sentence';
import type { GradeProfile } from '#shared/year/classes';
import type { SchoolClass } from '../common/classes';
import { useLoad } from '../common/load';
import { useMinute } from '../common/minute';

/** What the class is doing now. */
export interface Lesson {
  className: string;
  profile: GradeProfile;
  nowNext: NowNextResult | undefined;
  board: RotationBoard | undefined;
  /** Includes the stations that are not in the rotation. */
  stations: readonly Station[];
  /** The groups of the grouping that is on the board. */
  groups: readonly GroupOfSet[];
  /** Whether a part of this is still loading. */
  arriving: boolean;
}

/** The minutes per rotation, until the teacher changes them. */
export const DEFAULT_MINUTES = 10;

/** Loads what the screen shows about the chosen class today. Without a class, loads only what belongs to no class. */
export function useLesson(yearId: string, chosen: SchoolClass | undefined) {
  const { today, time } = useMinute();
  const sectionId = chosen?.id ?? null;
  const ofClass = sectionId === null ? null : { sectionId };

  const categories = useLoad(IPC.liveInterruptionCategories);
  const interruption = useLoad(IPC.liveOpenInterruption, { sectionId });
  const presets = useLoad(IPC.livePresets, { sectionId });
  const day = useLoad(IPC.scheduleDay, ofClass && { yearId, date: today, ...ofClass });
  const stations = useLoad(IPC.liveStations, ofClass && { ...ofClass, includeInactive: true });
  const board = useLoad(IPC.liveBoard, ofClass && { yearId, date: today, ...ofClass });
  const sets = useLoad(IPC.groupsSets, ofClass && { ...ofClass, limit: 20 });
  const groupSetId = board.data?.board.groupSetId;
  const set = useLoad(IPC.groupsSet, groupSetId ? { groupSetId } : null);
  const roster = useLoad(IPC.groupsRoster, ofClass && { ...ofClass, date: today });
  const newest = sets.data?.sets ?? [];
  const onBoard = set.data?.set;

  const students = roster.data?.students ?? [];
  const apart = toldApartInClass(students);
  const names = new Map(students.map(({ id }, index) => [id, apart[index]]));

  const reads = [categories, interruption, presets, day, stations, board, sets, set, roster];
  const lesson: Lesson = {
    className: chosen?.name ?? '',
    profile: chosen?.grade_profile ?? 'numeric',
    nowNext: day.data && nowNextForDay(day.data.day, time, sectionId),
    board: board.data?.board,
    stations: stations.data?.stations ?? [],
    groups: onBoard?.groups ?? [],
    arriving: [day, stations, board, set].some(({ data, loading }) => loading && !data),
  };
  return {
    lesson,
    error: reads.find(({ error }) => error !== null)?.error ?? null,
    /** The newest groupings. The one on the board is always among them, however old it is. */
    sets: !onBoard || newest.some(({ id }) => id === onBoard.id) ? newest : [...newest, onBoard],
    /**
     * Only for the teacher's screen, where two children with the same name are told apart. On the projector, they are not.
     */
    nameOf: ({ id, goesBy }: GroupOfSet['members'][number]) => names.get(id) ?? goesBy,
    ...{ categories, interruption, presets, stations, board },
  };
}

/** Returns which group is at which station now. */
export function standing({ board, stations, groups }: Lesson) {
  const inRotation = stations.filter(({ active }) => active);
  return arrangement(groups, inRotation, board?.position ?? 0);
}

export const nameOfSet = ({ name, groupCount, generatedOn }: GroupSetSummary): string =>
  name || `${counted(groupCount, 'group', 'groups')} · ${generatedOn}`;
