import { enforceExportPayload } from '#shared/export/registry';
import { registry } from '../print/catalogue';
import type { DeliveryRequest, RenderRequest } from '../print/engine';
import type { Printer } from '../print/run';
import { standInWindow } from '../print/testing/window';

interface Fate {
  /** If given, the document does not arrive, and this is the reason. */
  failure?: string;
  pagesNotMade?: number;
  renderReported?: boolean;
}

/**
 * Stands in for the print engine, without a browser. Every document arrives complete, unless `fates` has its template id.
 */
export function standInEngine(fates: Record<string, Fate> = {}) {
  const sent: (DeliveryRequest & { templateId: string; request: RenderRequest })[] = [];
  const engine: Printer = {
    openPage: async () => standInWindow(),
    async renderAndDeliver(request, delivery) {
      const { templateId, payload = {} } = request;
      sent.push({ ...delivery, templateId, request });
      const { failure = null, pagesNotMade = 0, renderReported = true } = fates[templateId] ?? {};
      const arrived = failure === null;
      const { kind, savePath = null } = delivery;
      const { stripped } = enforceExportPayload(registry, templateId, payload, { strict: true });
      return {
        result: { templateId, pdf: new Uint8Array(2048), stripped, pagesNotMade, renderReported },
        delivery: {
          kind,
          dispatched: kind !== 'preview',
          printed: kind === 'print' && arrived,
          failureReason: failure,
          cancelled: false,
          savedTo: kind === 'save' && arrived ? savePath : null,
          bytes: 2048,
        },
      };
    },
  };
  return { engine, sent };
}
