import type { Answer, Request } from './pdf-reader';

export interface OpenPdf {
  /** Resolves with the number of pages, or with the size of a picture. */
  readonly opened: Promise<Answer>;
  /** Draws a page as a picture, `width` pixels wide. Draws nothing if `isWanted` returns false when its turn comes. */
  draw(page: number, width: number, isWanted: () => boolean): Promise<Answer>;
  /** Requests that have no answer yet will never get one. */
  close(): void;
}

let areExpected = false;
let next: Reader | undefined;

/** Starts a reader for the next PDF in advance, since its process takes a moment to start. The returned function ends it. */
export function expectPdfs(): () => void {
  areExpected = true;
  next = startReader();
  return () => {
    areExpected = false;
    next?.end();
    next = undefined;
  };
}

function takeReader(): Reader {
  const reader = next && !next.hasEnded() ? next : startReader();
  next = undefined;
  return reader;
}

/**
 * Opens a PDF or picture in a process of its own: a PDF of some hundred bytes can keep it busy for minutes, and a large
 * photo for seconds. If a page takes too long, the process is ended, and the next page gets a new one.
 */
export function openPdf(dataUri: string, isPicture: boolean): OpenPdf {
  const open: Request = { open: dataUri.slice(dataUri.indexOf(',') + 1), isPicture };
  let reader: Reader | undefined;
  let isClosed = false;
  let last: Promise<unknown> = Promise.resolve();

  async function ask(request: Request): Promise<Answer> {
    if (isClosed) return never();
    let answer: Answer = {};
    if (!reader || reader.hasEnded()) {
      reader = takeReader();
      answer = await reader.ask(open);
    }
    if (request !== open && !answer.fault) answer = await reader.ask(request);
    if (answer.picture && areExpected) next ??= startReader();
    return isClosed ? never() : answer;
  }

  /** Sends one request at a time, so that the time limit for a page starts when its drawing starts. */
  function askInTurn(request: Request, isWanted = () => true): Promise<Answer> {
    const answer = last.then(() => (isWanted() ? ask(request) : {}));
    last = answer;
    return answer;
  }

  return {
    opened: askInTurn(open),
    draw: (page, width, isWanted) => askInTurn({ page, width, longestSide: LONGEST_SIDE }, isWanted),
    close() {
      isClosed = true;
      reader?.end();
    },
  };
}

const never = () => new Promise<Answer>(() => {});

/** The time limit for each request. Even a slow computer draws a floor plan of some hundred thousand lines within it. */
const PATIENCE_MS = 30_000;

/** In pixels. A sheet on the largest display needs less, but a strip of many meters would take all memory. */
const LONGEST_SIDE = 8192;

/** Accepts only valid answers from a reader: a malicious PDF may have taken control of it. */
function answerIn(message: unknown): Answer {
  const { pages, size, picture, fault } = Object(message);
  if (picture instanceof ImageBitmap && Math.max(picture.width, picture.height) <= LONGEST_SIDE)
    return { picture };
  if (size && [size.width, size.height].every((side) => Number.isSafeInteger(side) && side > 0))
    return { size };
  return Number.isSafeInteger(pages) ? { pages } : { fault: fault === 'locked' ? fault : 'broken' };
}

interface Reader {
  ask(request: Request): Promise<Answer>;
  end(): void;
  /** True for example after a page took too long, or the computer ran out of memory. */
  hasEnded(): boolean;
}

/** Starts a reader in a frame with a process of its own, which ends when the frame is removed, even if it is busy. */
function startReader(): Reader {
  const frame = document.createElement('iframe');
  // Without `allow-same-origin`, the frame is isolated from this page. The main process runs `pdf-reader.ts` in it.
  frame.sandbox.add('allow-scripts');
  frame.srcdoc = '<!doctype html>';
  frame.hidden = true;
  const life = new AbortController();
  const end = () => {
    life.abort();
    frame.remove();
  };
  const ended = new Promise<Answer>((resolve) =>
    life.signal.addEventListener('abort', () => resolve({ fault: 'slow' })),
  );
  const ready = new Promise<MessagePort>((resolve) => {
    const hear = ({ source, ports: [port] }: MessageEvent) => {
      if (!port || source !== frame.contentWindow) return;
      // The port closes if the frame's process crashes.
      port.addEventListener('close', end);
      port.start();
      resolve(port);
    };
    addEventListener('message', hear, { signal: life.signal });
  });
  document.body.append(frame);
  return {
    ask(request) {
      const patience = setTimeout(end, PATIENCE_MS);
      const answer = ready.then(
        (port) =>
          new Promise<Answer>((resolve) => {
            port.onmessage = ({ data }) => resolve(answerIn(data));
            port.postMessage(request);
          }),
      );
      return Promise.race([answer, ended]).finally(() => clearTimeout(patience));
    },
    end,
    hasEnded: () => life.signal.aborted,
  };
}
