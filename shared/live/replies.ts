import type { PresentationSurfaceId } from './kinds';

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

export interface LiveReplies {
  'live:interruption-categories': { categories: InterruptionCategory[] };
  'live:start-interruption': { interruption: Interruption };
  'live:end-interruption': { interruption: Interruption };
  'live:open-interruption': { interruption: Interruption | null };
  'projector:open': ProjectorStatus;
  'projector:close': { open: false };
  'projector:status': ProjectorStatus;
  'projector:send': { surface: PresentationSurfaceId };
}

/** Still to come. A channel that answers moves from here into the replies; the compiler keeps the two apart. */
export type LiveToCome =
  | 'live:presets'
  | 'live:save-preset'
  | 'live:remove-preset'
  | 'live:stations'
  | 'live:create-station'
  | 'live:update-station'
  | 'live:board'
  | 'live:configure-board'
  | 'live:rotate';
