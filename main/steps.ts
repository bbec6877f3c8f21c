import { fsync, fsyncSync } from 'node:fs';

/**
 * Long work that runs in steps of a few milliseconds, because the same thread also answers the windows. If a step yields an
 * open file, that file has to be flushed to the disk before the next step.
 */
export type Steps<T> = Generator<number | undefined, T, FlushResult>;

/** The result of flushing a file: an error, or null. Undefined if the file has not been flushed yet. */
type FlushResult = Error | null | undefined;

const AT_ONCE_MS = 5;

export function toEnd<T>(steps: Steps<T>): T {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/**
 * Runs long work, with pauses in which the calls of the windows are answered. The first steps run at once, so they use the
 * data as it is at the time of the call. Resolves to undefined if `isStillRight` has stopped the work.
 */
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
      // Flushing can take seconds on a USB stick, so this does not block the thread.
      flushed = value === undefined ? undefined : await new Promise((answer) => fsync(value, answer));
    } while (flushed === undefined && performance.now() < turnEnds);
    await new Promise(setImmediate);
  }
}

/** Stops the work. It then closes its files and deletes what is unfinished. */
export function breakOff(steps: Steps<unknown> | undefined): void {
  try {
    steps?.return(undefined);
  } catch {
    // This fails if the disk is gone. The caller still goes on.
  }
}

export function* flush(file: number): Steps<void> {
  const flushed = yield file;
  if (flushed) throw flushed;
  if (flushed === undefined) fsyncSync(file);
}

/** Work that the teacher has asked for, and that runs between the calls of the windows. */
const underWay = new Set<Promise<unknown>>();

/** Makes `finishWork` wait for this work. */
export function mustFinish<T>(work: Promise<T>): Promise<T> {
  const done = () => underWay.delete(work);
  underWay.add(work);
  work.then(done, done);
  return work;
}

/** Waits for the work that must be finished before the program ends, or before a restore replaces the data. */
export async function finishWork(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}
