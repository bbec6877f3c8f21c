import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** A connection to one page of the browser, or to the browser itself. */
export interface Session {
  send<C extends keyof Commands>(
    command: C,
    params?: Commands[C]['paramsType'][0],
  ): Promise<Commands[C]['returnType']>;
  on<E extends keyof Events>(event: E, listener: (params: Events[E][0]) => void): void;
}

export interface Connection extends Session {
  session(id: string): Session;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  command: string;
  sessionId?: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Connects to the browser over its two pipes. Messages (DevTools protocol) are JSON, each followed by a NUL byte. */
export function connect(toBrowser: Writable, fromBrowser: Readable): Connection {
  const waiting = new Map<number, Waiting>();
  /** The listeners by session id, then by event name. The browser itself has no session id. */
  const listeners = new Map<string | undefined, Map<string, ((params: unknown) => void)[]>>();
  let lastId = 0;
  let open = true;

  function receive({ id, sessionId, method, params, result, error }: Message): void {
    if (method) {
      for (const listener of listeners.get(sessionId)?.get(method) ?? []) listener(params);
      if (method === 'Target.detachedFromTarget') forget((params as { sessionId: string }).sessionId);
      return;
    }
    const caller = waiting.get(id ?? 0);
    waiting.delete(id ?? 0);
    if (error) caller?.reject(new Error(`${caller.command}: ${error.message}`));
    else caller?.resolve(result);
  }

  /** Deletes a closed page's listeners. They would keep its `Window` in memory, and the document of a print window. */
  function forget(sessionId: string): void {
    listeners.delete(sessionId);
    for (const [id, caller] of waiting) {
      if (caller.sessionId !== sessionId) continue;
      waiting.delete(id);
      caller.reject(new Error(`${caller.command}: the window has gone`));
    }
  }

  function end(): void {
    open = false;
    for (const { command, reject } of waiting.values()) reject(new Error(`${command}: the browser has gone`));
    waiting.clear();
  }

  let unfinished: Buffer[] = [];
  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let stop = chunk.indexOf(0); stop !== -1; stop = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...unfinished, chunk.subarray(start, stop)]).toString();
      unfinished = [];
      start = stop + 1;
      receive(JSON.parse(text));
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start));
  });
  fromBrowser.on('close', end);
  // The browser can end at any time. `end` then rejects all commands that have no answer yet.
  fromBrowser.on('error', () => undefined);
  toBrowser.on('error', () => undefined);

  function session(sessionId?: string): Session {
    return {
      send(command, params) {
        return new Promise((resolve, reject) => {
          if (!open) return reject(new Error(`${command}: the browser has gone`));
          lastId += 1;
          waiting.set(lastId, { command, sessionId, resolve, reject });
          toBrowser.write(`${JSON.stringify({ id: lastId, method: command, params, sessionId })}\0`);
        });
      },
      on(event, listener) {
        const heard = listeners.get(sessionId) ?? new Map();
        listeners.set(sessionId, heard.set(event, [...(heard.get(event) ?? []), listener]));
      },
    };
  }
  return { ...session(), session };
}
