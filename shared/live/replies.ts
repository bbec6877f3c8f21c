import type { PresentationSurfaceId } from './kinds';

/** A length of time that has a button on the timer. */
export interface TimerPreset {
  id: string;
  /** Null if the preset is for all classes. */
  sectionId: string | null;
  name: string;
  seconds: number;
  sort: number;
}

export interface Station {
  id: string;
  name: string;
  sort: number;
  /** Whether the station is part of the rotation. */
  active: boolean;
}

export interface RotationBoard {
  id: string;
  sectionId: string;
  groupSetId: string | null;
  minutes: number;
  /** How many times the groups have moved to their next station. */
  position: number;
  boardDate: string;
}

/** Something that can interrupt a lesson, such as a drill. The teacher chooses it when she ends the interruption. */
export interface InterruptionCategory {
  id: string;
  name: string;
  sort: number;
}

/** Lost time: an interruption that is still running, or has ended. */
export interface Interruption {
  id: string;
  /** Null if the interruption is for the whole school. */
  sectionId: string | null;
  /** While the interruption is running, this is null, and so are `categoryName` and `endedAt`. */
  categoryId: string | null;
  categoryName: string | null;
  startedAt: string;
  endedAt: string | null;
  note: string | null;
}

export interface ProjectorStatus {
  open: boolean;
  /** What the projector shows now, or will show when it is opened. */
  surface: PresentationSurfaceId;
}

interface Done {
  ok: true;
}

export interface LiveReplies {
  'live:presets': { presets: TimerPreset[] };
  'live:save-preset': { preset: TimerPreset };
  'live:remove-preset': Done;
  'live:stations': { stations: Station[] };
  'live:create-station': { station: Station };
  'live:update-station': Done;
  'live:board': { board: RotationBoard };
  'live:configure-board': { board: RotationBoard };
  'live:rotate': { board: RotationBoard };
  'live:interruption-categories': { categories: InterruptionCategory[] };
  'live:start-interruption': { interruption: Interruption };
  'live:end-interruption': { interruption: Interruption };
  'live:open-interruption': { interruption: Interruption | null };
  'projector:open': ProjectorStatus;
  'projector:close': { open: false };
  'projector:status': ProjectorStatus;
  'projector:send': { surface: PresentationSurfaceId };
}
