import type { GroupsRosterEntry } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import { toldApartInClass } from '#shared/roster/names';
import type { LayoutRecord, LayoutSummary, SeatFact } from '#shared/seating/replies';
import { invokeMain } from '../common/client';

/** A class in one of its rooms on one day, read together so that no press can mix two of them up. */
export interface ClassInRoom {
  sectionId: string;
  date: string;
  /** The class on that date. */
  roster: GroupsRosterEntry[];
  layouts: LayoutSummary[];
  layout: LayoutRecord | null;
  /** What each seat is like. */
  facts: ReadonlyMap<string, SeatFact>;
  /** How the class sits that day, when that is in this room; otherwise what was begun for it here. */
  chartId: string | null;
  /** By the name the class uses, with the last name where two share it. Nothing for a child who is not on the roster. */
  nameOf: (studentId: string) => string | undefined;
}

interface Where {
  sectionId: string;
  date: string;
  /** The layout that she chose. Without one it is where the class sits that day, or else what is on screen. */
  picked: string | null;
  onScreen: string | undefined;
}

export async function readClassInRoom({ sectionId, date, picked, onScreen }: Where): Promise<ClassInRoom> {
  const [{ students: roster }, { layouts }, { chart, drafts }] = await Promise.all([
    invokeMain(IPC.groupsRoster, { sectionId, date }),
    invokeMain(IPC.seatingLayouts, { sectionId }),
    invokeMain(IPC.seatingChartOn, { sectionId, date }),
  ]);
  // Those in use come first in the list.
  const wanted = [picked, chart?.layoutId, onScreen].find((id) => layouts.some((layout) => layout.id === id));
  const layoutId = wanted ?? layouts[0]?.id;
  const { layout, facts } = layoutId
    ? await invokeMain(IPC.seatingLayout, { layoutId })
    : { layout: null, facts: [] };

  const apart = toldApartInClass(roster);
  const names = new Map(roster.map(({ id }, index) => [id, apart[index]]));
  return {
    ...{ sectionId, date, roster, layouts, layout },
    facts: new Map(facts.map((fact) => [fact.id, fact])),
    chartId: [chart, ...drafts].find((each) => each?.layoutId === layoutId)?.id ?? null,
    nameOf: (studentId) => names.get(studentId),
  };
}

/** The chart on which the class sat in this room last. */
export async function lastChartIn({ sectionId, date, layout }: RoomProps): Promise<string | undefined> {
  const { charts } = await invokeMain(IPC.seatingCharts, { sectionId });
  return charts.find(
    ({ layoutId, fromDate, seated }) => layoutId === layout.id && fromDate <= date && seated > 0,
  )?.id;
}

export interface RoomProps extends ClassInRoom {
  layout: LayoutRecord;
}

/** Begins a chart from the day on screen. */
export interface StartChart {
  /** Everybody sits as on this chart, or else as they sat in this room last. */
  run: (seatedAs?: string) => void;
  busy: boolean;
  answer: string | null;
}
