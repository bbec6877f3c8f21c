declare global {
  /** The platform puts it in the scope of the bridge script; the page never sees it. */
  const wire: {
    call(channel: string, payload?: unknown): Promise<unknown>;
    on(event: string, listener: (payload: unknown) => void): () => void;
  };
}

/** Puts a bridge on the page for good: no script of the page can change or replace it. */
export function expose(name: string, bridge: object): void {
  Object.defineProperty(globalThis, name, { value: Object.freeze(bridge), enumerable: true });
}
