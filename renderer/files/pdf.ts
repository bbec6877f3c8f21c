import type { Answer, Request } from './pdf-reader';

export interface OpenPdf {
  /** Tells how many pages it has, or how large a picture is. */
  readonly opened: Promise<Answer>;
  /** Answers with a picture that many pixels wide, or with nothing when it is not wanted any more by its turn. */
  draw(page: number, width: number, isWanted: () => boolean): Promise<Answer>;
  /** What has no answer by then gets none. */
  close(): void;
}

let areExpected = false;
let next: Reader | undefined;

/** Has a reader wait for the next PDF, since its process takes a moment to start. */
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
 * Some hundred bytes can keep the reader of a PDF busy for minutes, and a large photo keeps it for seconds. So it has a
 * process of its own, which is ended when a page takes too long; the next page gets a new one.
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

  /** One after the other, so that the patience with a page begins with its drawing. */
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

/** By then a floor plan of some hundred thousand lines is drawn, on a slow computer as well. */
const PATIENCE_MS = 30_000;

/** A sheet on the largest display needs less; a strip of many meters would take all the memory there is. */
const LONGEST_SIDE = 8192;

/** What a reader says, as far as it can be an answer: a PDF may have found a way to speak in its place. */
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
  /** As when it took too long, or the computer ran out of memory. */
  hasEnded(): boolean;
}

/** The browser ends a frame's process with the frame, whatever it is doing. */
function startReader(): Reader {
  const frame = document.createElement('iframe');
  // Without `allow-same-origin`: that is what keeps it apart. Its script comes from the program, not from here.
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
      // Its process has died.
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
