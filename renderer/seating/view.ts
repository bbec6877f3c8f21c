import type { GroupsRosterEntry } from '#shared/groups/replies';
import { IPC } from '#shared/ipc/channels';
import { toldApartInClass } from '#shared/roster/names';
import type { LayoutRecord, LayoutSummary, SeatFact } from '#shared/seating/replies';
import { invokeMain } from '../common/client';

/**
 * A class on one day, with one of its layouts. All of it is loaded together, so that no press can combine, say, one class
 * with the layout of another.
 */
export interface ClassInRoom {
  sectionId: string;
  date: string;
  /** The children who are in the class on that date. */
  roster: GroupsRosterEntry[];
  layouts: LayoutSummary[];
  layout: LayoutRecord | null;
  /** By seat id. */
  facts: ReadonlyMap<string, SeatFact>;
  /** The chart for that day, if it uses this layout. Otherwise the newest draft for that day with this layout, or null. */
  chartId: string | null;
  /**
   * Returns the name that the class uses, with the last name if two children share it. Undefined if the child is not in
   * `roster`.
   */
  nameOf: (studentId: string) => string | undefined;
}

interface Where {
  sectionId: string;
  date: string;
  /**
   * The layout that the teacher chose. If null, the layout of that day's chart is shown. Without a chart, the one on screen
   * stays.
   */
  picked: string | null;
  onScreen: string | undefined;
}

export async function readClassInRoom({ sectionId, date, picked, onScreen }: Where): Promise<ClassInRoom> {
  const [{ students: roster }, { layouts }, { chart, drafts }] = await Promise.all([
    invokeMain(IPC.groupsRoster, { sectionId, date }),
    invokeMain(IPC.seatingLayouts, { sectionId }),
    invokeMain(IPC.seatingChartOn, { sectionId, date }),
  ]);
  // Takes the first of these three that is in the list, or else the first layout of the list. Retired ones are last there.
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

/** Returns the latest chart with this layout, up to the date on screen. Charts without children do not count. */
export async function lastChartIn({ sectionId, date, layout }: RoomProps): Promise<string | undefined> {
  const { charts } = await invokeMain(IPC.seatingCharts, { sectionId });
  return charts.find(
    ({ layoutId, fromDate, seated }) => layoutId === layout.id && fromDate <= date && seated > 0,
  )?.id;
}

export interface RoomProps extends ClassInRoom {
  layout: LayoutRecord;
}

/** Starts a new chart that is valid from the date on screen. */
export interface StartChart {
  /** The children start on the seats of the chart `seatedAs`. If absent, on those of the last chart with this layout. */
  run: (seatedAs?: string) => void;
  busy: boolean;
  answer: string | null;
}
