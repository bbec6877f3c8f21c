import type { Unsubscribe } from './types';

/** An event and its listeners. */
interface Signal<T> {
  on(listener: (value: T) => void): Unsubscribe;
  emit(value: T): void;
  /** Resolves to the next value that `fits` accepts. */
  next(fits: (value: T) => boolean): Promise<T>;
}

export function signal<T = void>(): Signal<T> {
  const listeners = new Set<{ listener: (value: T) => void }>();

  function on(listener: (value: T) => void): Unsubscribe {
    const entry = { listener };
    listeners.add(entry);
    return () => void listeners.delete(entry);
  }

  return {
    on,
    emit(value) {
      for (const { listener } of [...listeners]) listener(value);
    },
    next: (fits) =>
      new Promise((resolve) => {
        const stop = on((value) => {
          if (!fits(value)) return;
          stop();
          resolve(value);
        });
      }),
  };
}
