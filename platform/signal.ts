import type { Unsubscribe } from './types';

/** Something that happens, and those who want to know. */
export interface Signal<T> {
  on(listener: (value: T) => void): Unsubscribe;
  emit(value: T): void;
}

export function signal<T = void>(): Signal<T> {
  const listeners = new Set<{ listener: (value: T) => void }>();
  return {
    on(listener) {
      const entry = { listener };
      listeners.add(entry);
      return () => void listeners.delete(entry);
    },
    emit(value) {
      for (const { listener } of [...listeners]) listener(value);
    },
  };
}
