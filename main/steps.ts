import { fsync, fsyncSync } from 'node:fs';

/**
 * Long work in pieces of a few milliseconds, on the one thread that also answers the windows. A piece that hands out an
 * open file wants it flushed before the next one.
 */
export type Steps<T> = Generator<number | undefined, T, FlushResult>;

/** As the system answers: an error, or null. Nothing when the file has not been flushed. */
type FlushResult = Error | null | undefined;

const AT_ONCE_MS = 5;

export function toEnd<T>(steps: Steps<T>): T {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/** The first pieces are done at once, on what is on file as it is asked for. Nothing when the work was broken off. */
export async function betweenCalls<T>(
  steps: Steps<T>,
  isStillRight: () => boolean = () => true,
): Promise<T | undefined> {
  let flushed: FlushResult;
  for (;;) {
    if (!isStillRight()) breakOff(steps);
    const turnEnds = performance.now() + AT_ONCE_MS;
    do {
      const { done, value } = steps.next(flushed);
      if (done) return value;
      // A stick can take seconds for it.
      flushed = value === undefined ? undefined : await new Promise((answer) => fsync(value, answer));
    } while (flushed === undefined && performance.now() < turnEnds);
    await new Promise(setImmediate);
  }
}

/** Closes and clears away what the work has open. */
export function breakOff(steps: Steps<unknown> | undefined): void {
  try {
    steps?.return(undefined);
  } catch {
    // A disk that is gone refuses even that. It stops nothing that comes next.
  }
}

export function* flush(file: number): Steps<void> {
  const flushed = yield file;
  if (flushed) throw flushed;
  if (flushed === undefined) fsyncSync(file);
}

/** What she has asked for, and is done between the window's calls. */
const underWay = new Set<Promise<unknown>>();

/** Has `finishWork` wait for it. */
export function mustFinish<T>(work: Promise<T>): Promise<T> {
  const done = () => underWay.delete(work);
  underWay.add(work);
  work.then(done, done);
  return work;
}

/** Before the program ends, and before other data takes the place of this. */
export async function finishWork(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}
