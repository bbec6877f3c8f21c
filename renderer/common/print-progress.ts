import { useLayoutEffect, useState } from 'react';
import type { PaperBegun } from '#shared/ipc/contract';
import { mainEvents, onMainEvent } from './client';

/** Returns which of these documents a long print run is making now. Null while none is under way. */
export function usePrintProgress(underWay: boolean, templateIds: readonly string[]): PaperBegun | null {
  const [paper, setPaper] = useState<PaperBegun | null>(null);
  useLayoutEffect(() => {
    if (!underWay) return;
    const stop = onMainEvent(mainEvents().paperBegun, (begun) => {
      if (templateIds.includes(begun.templateId)) setPaper(begun);
    });
    return () => {
      stop();
      setPaper(null);
    };
  }, [underWay, templateIds]);
  return paper;
}
