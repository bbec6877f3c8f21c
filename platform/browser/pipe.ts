import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** One page of the browser, or the browser itself. */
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
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Speaks the browser's own protocol over the two pipes it was started with: JSON texts, each ended by a NUL byte. */
export function connect(toBrowser: Writable, fromBrowser: Readable): Connection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, ((params: unknown) => void)[]>();
  let lastId = 0;
  let open = true;

  const keyOf = (event: string, sessionId = '') => `${sessionId} ${event}`;

  function receive({ id, sessionId, method, params, result, error }: Message): void {
    if (method) {
      for (const listener of listeners.get(keyOf(method, sessionId)) ?? []) listener(params);
      return;
    }
    const caller = waiting.get(id ?? 0);
    waiting.delete(id ?? 0);
    if (error) caller?.reject(new Error(`${caller.command}: ${error.message}`));
    else caller?.resolve(result);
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
  // The browser may go at any moment; what was on its way is answered by `end`.
  fromBrowser.on('error', () => undefined);
  toBrowser.on('error', () => undefined);

  function session(sessionId?: string): Session {
    return {
      send(command, params) {
        return new Promise((resolve, reject) => {
          if (!open) return reject(new Error(`${command}: the browser has gone`));
          lastId += 1;
          waiting.set(lastId, { command, resolve, reject });
          toBrowser.write(`${JSON.stringify({ id: lastId, method: command, params, sessionId })}\0`);
        });
      },
      on(event, listener) {
        const key = keyOf(event, sessionId);
        listeners.set(key, [...(listeners.get(key) ?? []), listener as (params: unknown) => void]);
      },
    };
  }
  return { ...session(), session };
}
