import { useEffect, useState } from 'react';
import { IPC_EVENTS } from '#shared/ipc/channels';
import type { PrintData } from '#shared/ipc/contract';
import { PRINT_WINDOW_TITLE, renderMarker } from '#shared/print/marker';
import { onMainEvent } from '../common/client';
import { TemplateRouter } from './router';
import { Sheet } from './sheet';

interface Shown {
  data: PrintData;
  /** Counts what the engine sent. At 0 only the address names the document: it has no data, and nobody waits for it. */
  record: number;
}

/** Draws what the print engine sends, and tells it so through the window's title. */
export function PrintRoute() {
  const [shown, setShown] = useState(fromAddress);
  useEffect(
    () =>
      onMainEvent(IPC_EVENTS.printData, (data) => {
        if (data.templateId) setShown((before) => ({ data, record: (before?.record ?? 0) + 1 }));
      }),
    [],
  );
  useEffect(() => giveFileItsTitle(shown?.data.title), [shown]);

  if (!shown) return <Sheet>Preparing…</Sheet>;
  return (
    <TemplateRouter
      key={shown.record}
      data={shown.data}
      onDrawn={(pagesNotMade) => {
        if (shown.record > 0) signal(renderMarker(pagesNotMade));
      }}
    />
  );
}

function fromAddress(): Shown | undefined {
  const templateId = /^#\/print\/([a-z0-9-]+)/.exec(location.hash)?.[1];
  if (!templateId) return undefined;
  return {
    data: { templateId, route: `/print/${templateId}`, title: '', payload: {}, params: {} },
    record: 0,
  };
}

/** For one tick: whoever sees the window later reads its own name. */
function signal(marker: string): void {
  document.title = marker;
  setTimeout(() => {
    document.title = PRINT_WINDOW_TITLE;
  });
}

/** The browser names the PDF after the page, at the moment it draws it. */
function giveFileItsTitle(title: string | undefined): (() => void) | undefined {
  if (!title) return undefined;
  const named = () => {
    document.title = title;
  };
  const own = () => {
    document.title = PRINT_WINDOW_TITLE;
  };
  addEventListener('beforeprint', named);
  addEventListener('afterprint', own);
  return () => {
    removeEventListener('beforeprint', named);
    removeEventListener('afterprint', own);
  };
}
