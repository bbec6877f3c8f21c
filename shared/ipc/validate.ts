import { PAYLOADS } from './payloads';
import type { Rule } from './rules';

export class IpcValidationError extends Error {
  constructor(channel: string, detail: string) {
    super(`IPC ${channel}: ${detail}`);
    this.name = 'IpcValidationError';
  }
}

/** A map, so that a channel called `constructor` is no channel. */
export const VALIDATORS: ReadonlyMap<string, Rule<unknown>> = new Map(Object.entries(PAYLOADS));

/** Every channel has a validator, so what has one is a channel. */
export const isKnownChannel = (channel: string): boolean => VALIDATORS.has(channel);

/** Lets a payload pass as it is, or refuses it with the first complaint. */
export function validateIpc(channel: string, payload: unknown): void {
  const rule = VALIDATORS.get(channel);
  if (!rule) throw new IpcValidationError(channel, 'unknown channel');
  const complaint = rule(payload, 'payload', {});
  if (complaint) throw new IpcValidationError(channel, complaint);
}
