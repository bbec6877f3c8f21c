declare global {
  /** Exists only in the scope of the bridge script, where the platform defines it. The page cannot see it. */
  const wire: {
    call(channel: string, payload?: unknown): Promise<unknown>;
    on(event: string, listener: (payload: unknown) => void): () => void;
  };
}

/** Makes a bridge global in the page. No script of the page can change or replace it. */
export function expose(name: string, bridge: object): void {
  Object.defineProperty(globalThis, name, { value: Object.freeze(bridge), enumerable: true });
}
