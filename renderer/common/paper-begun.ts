import { useLayoutEffect, useState } from 'react';
import type { PaperBegun } from '#shared/ipc/contract';
import { mainEvents, onMainEvent } from './client';

/** Which of these papers a long run has come to, while it is under way. */
export function usePaperBegun(underWay: boolean, templateIds: readonly string[]): PaperBegun | null {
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
