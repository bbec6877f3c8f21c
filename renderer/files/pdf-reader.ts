import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import 'pdfjs-dist/build/pdf.worker.mjs';

/** Reads one PDF and draws its pages, in a frame that has a process of its own: `pdf.ts` starts it and talks with it. */

export type Request = { open: string } | { page: number; width: number; longestSide: number };

export interface Answer {
  pages?: number;
  picture?: ImageBitmap;
  fault?: 'locked' | 'broken' | 'slow';
}

// The browser gives a hidden frame no turns to draw in, and here nothing waits for one.
window.requestAnimationFrame = (go) => {
  queueMicrotask(() => go(0));
  return 0;
};

let pdf: PDFDocumentProxy;

async function open(base64: string): Promise<Answer> {
  const data = (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(base64);
  // The content policy allows no compiled code, so all decoding happens in plain script.
  pdf = await getDocument({ data, useWasm: false }).promise;
  return { pages: pdf.numPages };
}

async function draw(request: Exclude<Request, { open: string }>): Promise<Answer> {
  const page = await pdf.getPage(request.page);
  const { width, height } = page.getViewport({ scale: 1 });
  const scale = Math.min(request.width / width, request.longestSide / Math.max(width, height));
  const viewport = page.getViewport({ scale });
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(Math.round(viewport.width), 1);
  canvas.height = Math.max(Math.round(viewport.height), 1);
  await page.render({ canvas, viewport }).promise;
  return { picture: await createImageBitmap(canvas) };
}

const { port1: port, port2: pagesPort } = new MessageChannel();
port.onmessage = async ({ data }: MessageEvent<Request>) => {
  const work = 'open' in data ? open(data.open) : draw(data);
  const answer = await work.catch(
    ({ name }: Error): Answer => ({ fault: name === 'PasswordException' ? 'locked' : 'broken' }),
  );
  port.postMessage(answer, answer.picture ? [answer.picture] : []);
};
parent.postMessage('ready', '*', [pagesPort]);
