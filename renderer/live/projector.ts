import { useCallback, useEffect, useRef, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import type { PresentationSurfaceId } from '#shared/live/kinds';
import type { PresentationFrame } from '#shared/live/surfaces';
import type { TimerState } from '#shared/live/timer';
import { invokeMain, mainEvents, onMainEvent } from '../common/client';
import { useLoad } from '../common/load';

const BEAT_MS = 500;
/**
 * The projector gets a frame at every half second of the timer, but this much later. Otherwise the frame could still show
 * the second before.
 */
const AFTER_BEAT_MS = 5;

type Draw = (surface: PresentationSurfaceId) => PresentationFrame | null;

export interface Projector {
  open: boolean;
  /** What the projector shows while it is open. */
  surface: PresentationSurfaceId;
  error: string | null;
  /** Shows `surface` on the projector, and opens the projector if it is closed. */
  project: (surface: PresentationSurfaceId) => Promise<void>;
  openOrClose: () => Promise<void>;
}

/**
 * The projector's page has no clock of its own. So it gets a new picture every half second, as long as this screen is open.
 */
export function useProjector(draw: Draw, timer: TimerState): Projector {
  const { data, error, reload } = useLoad(IPC.projectorStatus);
  const [chosen, choose] = useState<PresentationSurfaceId | null>(null);
  const open = data?.open ?? false;
  const surface = chosen ?? data?.surface ?? 'blank';

  // The teacher can also close the projector's window by hand.
  useEffect(() => onMainEvent(mainEvents().projectorClosed, () => void reload()), [reload]);

  const latest = useRef({ draw, surface });
  latest.current = { draw, surface };
  /** Always sends what is chosen by now: the teacher may blank the wall while the projector is still opening. */
  const send = useCallback(async () => {
    const frame = latest.current.draw(latest.current.surface);
    if (frame) await invokeMain(IPC.projectorSend, frame);
  }, []);

  // Keeps in step with the timer, so that each second is shown for the same length of time.
  const began = (timer.startedAt ?? 0) - timer.accumulatedMs;
  useEffect(() => {
    if (!open || surface === 'blank') return;
    let next: ReturnType<typeof setTimeout>;
    const beat = () => {
      send().catch(() => {});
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
      await send();
    },
    openOrClose: async () => {
      await invokeMain(open ? IPC.projectorClose : IPC.projectorOpen);
      await reload();
    },
  };
}
