import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import 'pdfjs-dist/build/pdf.worker.mjs';

/**
 * Reads one PDF and draws its pages, in a frame that has a process of its own: `pdf.ts` starts it and talks with it. A
 * picture is read there as well, as a document of one page.
 */

export type Request =
  { open: string; isPicture: boolean } | { page: number; width: number; longestSide: number };

export interface Answer {
  pages?: number;
  /** Of a picture, in place of the pages. */
  size?: { width: number; height: number };
  picture?: ImageBitmap;
  fault?: 'locked' | 'broken' | 'slow';
}

// The browser gives a hidden frame no turns to draw in, and here nothing waits for one.
window.requestAnimationFrame = (go) => {
  queueMicrotask(() => go(0));
  return 0;
};

let pdf: PDFDocumentProxy;
let photo: HTMLImageElement | undefined;

async function open(base64: string, isPicture: boolean): Promise<Answer> {
  const data = (Uint8Array as unknown as { fromBase64(text: string): Uint8Array<ArrayBuffer> }).fromBase64(
    base64,
  );
  if (isPicture) {
    photo = await loadPicture(URL.createObjectURL(new Blob([data])));
    return { size: { width: photo.width, height: photo.height } };
  }
  // The content policy allows no compiled code, so all decoding happens in plain script.
  pdf = await getDocument({ data, useWasm: false }).promise;
  return { pages: pdf.numPages };
}

/** As an element, which shows a photo that lacks its last bytes as well. */
function loadPicture(src: string): Promise<HTMLImageElement> {
  const picture = new Image();
  return new Promise((resolve, onerror) => {
    Object.assign(picture, { onload: () => resolve(picture), onerror, src });
  });
}

async function draw(request: Exclude<Request, { open: string }>): Promise<Answer> {
  const canvas = document.createElement('canvas');
  const sizeFor = ({ width, height }: { width: number; height: number }) => {
    const scale = Math.min(request.width / width, request.longestSide / Math.max(width, height));
    canvas.width = Math.max(Math.round(width * scale), 1);
    canvas.height = Math.max(Math.round(height * scale), 1);
    return scale;
  };
  if (photo) {
    sizeFor(photo);
    // Drawn here, and not by the graphics card: that draws her window as well, which would wait.
    const pen = canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(photo, 0, 0, canvas.width, canvas.height);
  } else {
    const page = await pdf.getPage(request.page);
    const scale = sizeFor(page.getViewport({ scale: 1 }));
    await page.render({ canvas, viewport: page.getViewport({ scale }) }).promise;
  }
  return { picture: await createImageBitmap(canvas) };
}

const { port1: port, port2: pagesPort } = new MessageChannel();
port.onmessage = async ({ data }: MessageEvent<Request>) => {
  const work = 'open' in data ? open(data.open, data.isPicture) : draw(data);
  const answer = await work.catch(
    ({ name }: Error): Answer => ({ fault: name === 'PasswordException' ? 'locked' : 'broken' }),
  );
  port.postMessage(answer, answer.picture ? [answer.picture] : []);
};
parent.postMessage('ready', '*', [pagesPort]);
