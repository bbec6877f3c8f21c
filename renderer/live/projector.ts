import { useCallback, useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { PresentationSurfaceId } from '#shared/live/kinds';
import type { PresentationFrame } from '#shared/live/surfaces';
import type { TimerState } from '#shared/live/timer';
import { invokeMain, mainEvents, onMainEvent } from '../common/client';
import { useLoad } from '../common/load';

const BEAT_MS = 500;
/** A frame is drawn a moment after the half second, or it might still show the second before. */
const AFTER_BEAT_MS = 5;

type Draw = (surface: PresentationSurfaceId) => PresentationFrame | null;

export interface Projector {
  open: boolean;
  /** What the wall shows while it is open. */
  surface: PresentationSurfaceId;
  error: string | null;
  /** Puts this on the wall, and opens the projector if it is closed. */
  project: (surface: PresentationSurfaceId) => Promise<void>;
  openOrClose: () => Promise<void>;
}

/** The wall has no clock of its own: as long as this screen is open, it gets a new picture every half second. */
export function useProjector(draw: Draw, timer: TimerState): Projector {
  const { data, error, reload } = useLoad(IPC.projectorStatus);
  const [chosen, choose] = useState<PresentationSurfaceId | null>(null);
  const open = data?.open ?? false;
  const surface = chosen ?? data?.surface ?? 'blank';

  // Its window can be closed by hand.
  useEffect(() => onMainEvent(mainEvents().projectorClosed, () => void reload()), [reload]);

  const latestDraw = useRef(draw);
  latestDraw.current = draw;
  const send = useCallback(async (what: PresentationSurfaceId) => {
    const frame = latestDraw.current(what);
    if (frame) await invokeMain(IPC.projectorSend, frame);
  }, []);

  // In step with the timer, so that every second stays on the wall as long as the others.
  const began = (timer.startedAt ?? 0) - timer.accumulatedMs;
  useEffect(() => {
    if (!open || surface === 'blank') return;
    let next: ReturnType<typeof setTimeout>;
    const beat = () => {
      send(surface).catch(() => {});
      next = setTimeout(beat, BEAT_MS - ((Date.now() - began - AFTER_BEAT_MS) % BEAT_MS));
    };
    beat();
    return () => clearTimeout(next);
  }, [open, surface, began, send]);

  return {
    open,
    surface,
    error,
    project: async (what) => {
      choose(what);
      await invokeMain(IPC.projectorOpen);
      await reload();
      await send(what);
    },
    openOrClose: async () => {
      await invokeMain(open ? IPC.projectorClose : IPC.projectorOpen);
      await reload();
    },
  };
}
