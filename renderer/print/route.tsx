import { useEffect, useState } from 'react';
import { IPC_EVENTS } from '#shared/ipc/channels';
import type { PrintData } from '#shared/ipc/contract';
import { PRINT_WINDOW_TITLE, renderMarker } from '#shared/print/marker';
import { onMainEvent } from '../common/client';
import { TemplateRouter } from './router';
import { Sheet } from './sheet';

interface Shown {
  data: PrintData;
  /**
   * How many documents the print engine has sent. At 0, the template comes from the page's address: it is drawn without
   * data, and the engine is not waiting for it.
   */
  record: number;
}

/** Draws each document that the print engine sends, then reports to the engine through the window's title. */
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

/**
 * Reports to the print engine: for one tick, the marker is the window's title. Then the window gets its own name back, for
 * when it is shown later.
 */
function signal(marker: string): void {
  document.title = marker;
  setTimeout(() => {
    document.title = PRINT_WINDOW_TITLE;
  });
}

/** The browser uses the page's title as the name of the PDF. So the page has the document's title while the PDF is made. */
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
