import type { Payload } from '#shared/ipc/contract';
import type { PrintTemplateReply } from '#shared/print/replies';
import { askWhereToSave, insideBackupFolder } from '../documents/save-location';
import { createHiddenPrintWindow } from '../windows';
import { requirePrintEngine } from '.';
import { buildPrintPayload } from './build';

/** One document, to a printer or into a file. What cannot be built is refused before the teacher is asked anything. */
export async function printTemplate({
  templateId,
  params: asked = {},
  destination: kind = 'preview',
  savePath: named,
}: Payload<'print:template'>): Promise<PrintTemplateReply> {
  const engine = requirePrintEngine();
  const document = buildPrintPayload(templateId, asked);
  const savePath = kind === 'save' ? named || (await chooseWhileBrowserStarts(templateId)) : undefined;
  if (kind === 'save' && !savePath) {
    return { templateId, bytes: 0, stripped: [], delivery: null, cancelled: true };
  }

  const params = { ...asked, ...document.params, deliveryKind: kind };
  const { result, delivery } = await engine.renderAndDeliver(
    { templateId, payload: document.payload, params },
    { kind, savePath },
  );
  const { pdf, stripped, pagesNotMade, renderReported } = result;

  // A sheet that stands for a page that could not be made is no document.
  if (renderReported && pagesNotMade === 0) {
    if (delivery.printed) document.whenPrinted?.();
    if (delivery.savedTo) document.whenSaved?.();
  }
  return {
    templateId,
    bytes: pdf.length,
    stripped,
    delivery,
    cancelled: false,
    pagesNotMade,
    renderReported,
    savedInsideBackupFolder:
      templateId === 'recovery-card' && delivery.savedTo !== null && insideBackupFolder(delivery.savedTo),
  };
}

/** The first paper waits for a browser of its own to start; that can happen while the teacher looks for a folder. */
async function chooseWhileBrowserStarts(templateId: string): Promise<string | undefined> {
  const early = createHiddenPrintWindow();
  try {
    return await askWhereToSave(templateId);
  } finally {
    early.destroy();
  }
}
