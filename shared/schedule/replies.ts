import type { CycleDay, CycleDefinition } from './cycle';
import type { DayEvent, DayItem, ResolvedDay } from './day';
import type { CalendarKind } from './kinds';

/** A school year has at most one cycle. */
export interface YearCycle {
  id: string;
  kind: CycleDefinition['kind'];
  /** Only for a rotation: its first day. */
  anchorDate: string | null;
  days: CycleDayRow[];
}

export interface CycleDayRow extends CycleDay {
  /**
   * The cycle day's own template. If null, the default template runs. For a single date, the teacher can replace either by
   * another one.
   */
  templateId: string | null;
  templateName: string | null;
  /** A retired template stays on this day, but cannot be chosen for another one. */
  templateRetired: boolean;
  specials: DayItem[];
}

export interface CycleDayRemovalPreview {
  label: string;
  /** The pull-outs on this cycle day, with the names of their children. */
  uses: { name: string; students: string[] }[];
  otherDays: { id: string; label: string }[];
  /** Why the day cannot be removed, even if its pull-outs are moved or ended. Null if it can. */
  refusal: string | null;
  keeps: string;
  changes: string[];
}

export interface DayTemplateRow {
  id: string;
  name: string;
  is_default: 0 | 1;
  sort: number;
  active: 0 | 1;
}

export interface TemplateRetirePreview {
  name: string;
  /** The labels of the cycle days that still use the template after it is retired. */
  stillRuns: string[];
  exceptionDates: string[];
  wasDefault: boolean;
  keeps: string;
  changes: string[];
}

export interface CalendarMark {
  date: string;
  kind: CalendarKind;
  label: string | null;
}

export interface CalendarPreview {
  changing: { date: string; from: CalendarKind | 'unmarked'; to: CalendarKind }[];
  records: { kind: string; count: number }[];
  /** The dates that would get another cycle day, until the end of the year. */
  shift: { count: number; firstDate: string | null };
}

export interface ScheduleReplies {
  'schedule:cycle': { cycle: YearCycle | null };
  'schedule:create-cycle': { cycle: YearCycle };
  'schedule:rename-cycle-day': { ok: true };
  'schedule:reorder-cycle': { ok: true };
  'schedule:templates': { templates: DayTemplateRow[] };
  'schedule:create-template': { template: DayTemplateRow };
  'schedule:rename-template': { ok: true };
  'schedule:preview-retire-template': { consequence: TemplateRetirePreview };
  'schedule:set-template-active': { ok: true };
  'schedule:blocks': { blocks: DayItem[] };
  'schedule:add-block': { id: string };
  'schedule:update-block': { ok: true };
  'schedule:remove-block': { ok: true };
  'schedule:set-cycle-day-template': { ok: true };
  'schedule:add-special': { id: string };
  'schedule:remove-special': { ok: true };
  'schedule:set-exception': { ok: true };
  'schedule:clear-exception': { ok: true };
  'schedule:add-event': { id: string };
  'schedule:void-event': { ok: true };
  'schedule:events': { events: DayEvent[] };
  'schedule:day': { day: ResolvedDay };
  'schedule:range': { days: ResolvedDay[] };
  'calendar:days': { days: CalendarMark[] };
  'calendar:preview': CalendarPreview;
  'calendar:mark': { marked: number };
  'calendar:clear': { cleared: number };
}
