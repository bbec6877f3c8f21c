import { getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import 'pdfjs-dist/build/pdf.worker.mjs';

/**
 * Reads one PDF and draws its pages. Runs in a frame that has a process of its own, which `pdf.ts` starts and sends requests
 * to. A picture is treated like a document with one page.
 */

export type Request =
  { open: string; isPicture: boolean } | { page: number; width: number; longestSide: number };

export interface Answer {
  pages?: number;
  /** The size of a picture, which has this instead of `pages`. */
  size?: { width: number; height: number };
  picture?: ImageBitmap;
  fault?: 'locked' | 'broken' | 'slow';
}

// PDF.js draws in animation frames, which a hidden frame never gets. So its callbacks run at once.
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
  // The content security policy forbids WebAssembly, so JavaScript does all decoding.
  pdf = await getDocument({ data, useWasm: false }).promise;
  return { pages: pdf.numPages };
}

/** Uses an image element, which can show a photo even if its last bytes are missing. */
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
    // Draws without the graphics card. That card also draws the teacher's window, which would have to wait.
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
