import type { PresentationSurfaceId } from './kinds';

/** A length that is a button on the timer. */
export interface TimerPreset {
  id: string;
  /** Null when it is there in every class. */
  sectionId: string | null;
  name: string;
  seconds: number;
  sort: number;
}

export interface Station {
  id: string;
  name: string;
  sort: number;
  /** In the rotation. */
  active: boolean;
}

export interface RotationBoard {
  id: string;
  sectionId: string;
  groupSetId: string | null;
  minutes: number;
  /** How often everybody has moved on. */
  position: number;
  boardDate: string;
}

/** A chip that says what interrupted the lesson. */
export interface InterruptionCategory {
  id: string;
  name: string;
  sort: number;
}

/** Lost time while its clock runs, and once it is filed. */
export interface Interruption {
  id: string;
  /** Null when the whole school lost it. */
  sectionId: string | null;
  /** Null while it runs, as its name and its end. */
  categoryId: string | null;
  categoryName: string | null;
  startedAt: string;
  endedAt: string | null;
  note: string | null;
}

export interface ProjectorStatus {
  open: boolean;
  /** What is on the wall, or goes up when the projector opens. */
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
