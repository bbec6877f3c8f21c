import type { PDFDocumentProxy } from 'pdfjs-dist';

/** Reads a PDF. The library comes with the first one: it is as large as the rest of the program. */
export async function openPdf(data: Uint8Array): Promise<PDFDocumentProxy> {
  const [{ getDocument }, worker] = await Promise.all([
    import('pdfjs-dist'),
    import('pdfjs-dist/build/pdf.worker.mjs'),
  ]);
  // The content policy allows neither workers nor compiled code, so all decoding happens here, in plain script.
  Object.assign(globalThis, { pdfjsWorker: worker });
  try {
    return await getDocument({ data, useWasm: false, wasmUrl: new URL('.', location.href).href }).promise;
  } catch (error) {
    throw new Error((error as Error).name === 'PasswordException' ? LOCKED : BROKEN);
  }
}

const LOCKED =
  'This PDF is locked with a password, so it has no preview. “Open” hands it to your computer’s own program, which asks for the password.';
const BROKEN =
  'This PDF is damaged, or is something else with the name of a PDF, so it has no preview. “Open” hands it to your computer’s own program, which may still show it.';
