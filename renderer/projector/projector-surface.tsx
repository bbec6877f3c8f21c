import { useEffect, useState } from 'react';
import type { ProjectorBridge } from '#shared/ipc/contract';
import { BLANK_FRAME } from '#shared/live/surfaces';
import {
  ColumnsSurface,
  NowNextSurface,
  PickerSurface,
  RotationBoardSurface,
  TimerSurface,
} from './surfaces';
import { type Fields, fields } from './unchecked-values';

declare global {
  interface Window {
    readonly tarnletProjector?: ProjectorBridge;
  }
}

/**
 * Shows the last frame that was sent. This page requests nothing and has no clock: its picture changes only with a new
 * frame.
 */
export function ProjectorSurface() {
  const [frame, setFrame] = useState<Fields>(BLANK_FRAME);

  useEffect(() => {
    const bridge = window.tarnletProjector;
    return bridge?.on(bridge.events.render, (payload) => {
      const next = fields(payload);
      if (typeof next.surface === 'string') setFrame(next);
    });
  }, []);

  switch (frame.surface) {
    case 'timer':
      return <TimerSurface frame={frame} />;
    case 'now-next':
      return <NowNextSurface frame={frame} />;
    case 'rotation-board':
      return <RotationBoardSurface frame={frame} />;
    case 'groups':
    case 'job-board':
      return <ColumnsSurface frame={frame} />;
    case 'picker':
      return <PickerSurface frame={frame} />;
    default:
      return <main className="wall blank" />;
  }
}
