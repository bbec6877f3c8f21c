import type { Window } from '../../platform/types';
import type { DeliveryRequest, PrintEngine, RenderRequest } from './engine';

export type Printer = Pick<PrintEngine, 'openPage' | 'renderAndDeliver'>;

export type Run = ReturnType<typeof startRun>;

/** One document after another. The page for the next one opens while this one is drawn, which halves a long run. */
export function startRun(engine: Printer, templateIds: readonly string[]) {
  const coming = templateIds.values();
  const openNext = (): Promise<Window> | undefined => {
    const { value, done } = coming.next();
    const page = done ? undefined : engine.openPage(value);
    // Its failure is that of its document, once that has its turn.
    page?.catch(() => {});
    return page;
  };
  let next = openNext();
  return {
    /** In the order in which the run was announced. */
    send(request: RenderRequest, delivery: DeliveryRequest) {
      const page = next;
      next = openNext();
      return engine.renderAndDeliver(request, delivery, page);
    },
    /** Also for a run that ended early. */
    end: () => void next?.then((page) => page.destroy()).catch(() => {}),
  };
}
