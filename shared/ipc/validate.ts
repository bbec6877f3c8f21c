import { PAYLOADS } from './payloads';
import type { Rule } from './rules';

export class IpcValidationError extends Error {
  constructor(channel: string, detail: string) {
    super(`IPC ${channel}: ${detail}`);
    this.name = 'IpcValidationError';
  }
}

/** A `Map`, because a plain object would also have an entry for a channel called `constructor`. */
export const VALIDATORS: ReadonlyMap<string, Rule<unknown>> = new Map(Object.entries(PAYLOADS));

/** Every channel has a validator, so a name without one is no channel. */
export const isKnownChannel = (channel: string): boolean => VALIDATORS.has(channel);

/** Throws the first complaint about a payload. Never changes the payload. */
export function validateIpc(channel: string, payload: unknown): void {
  const rule = VALIDATORS.get(channel);
  if (!rule) throw new IpcValidationError(channel, 'unknown channel');
  const complaint = rule(payload, 'payload', {});
  if (complaint) throw new IpcValidationError(channel, complaint);
}
