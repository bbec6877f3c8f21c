import type { Window } from '../../platform/types';
import { tellMainWindow } from '../windows';
import type { DeliveryRequest, PrintEngine, RenderRequest } from './engine';

export type Printer = Pick<PrintEngine, 'openPage' | 'renderAndDeliver'>;

export type Run = ReturnType<typeof startRun>;

/** A page takes some four times as long to open as to draw and deliver. */
const PAGES_AHEAD = 4;

/** One document after another, while the pages for the next ones open beside it: a long run takes a quarter of the time. */
export function startRun(engine: Printer, templateIds: readonly string[]) {
  const coming = templateIds.values();
  const pages: Promise<Window>[] = [];
  let place = 0;
  const openNext = () => {
    const { value, done } = coming.next();
    if (done) return;
    const page = engine.openPage(value);
    // Its failure is that of its document, once that has its turn.
    page.catch(() => {});
    pages.push(page);
  };
  for (let ahead = 0; ahead < PAGES_AHEAD; ahead += 1) openNext();
  return {
    /** In the order in which the run was announced. The teacher reads which child it has come to. */
    send(request: RenderRequest, delivery: DeliveryRequest, child?: string) {
      place += 1;
      const { templateId } = request;
      tellMainWindow('print:paper-begun', { templateId, child, place, of: templateIds.length });
      const page = pages.shift();
      openNext();
      return engine.renderAndDeliver(request, delivery, page);
    },
    /** Also for a run that ended early. */
    end() {
      for (const page of pages) void page.then((window) => window.destroy()).catch(() => {});
    },
  };
}
