/*
 * Only the keys of a frame have been checked, not its values. A value of the wrong type counts as missing, so that the
 * projector can still show the rest.
 */

export type Fields = Readonly<Record<string, unknown>>;

export const fields = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};

export const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

export const words = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : '';

export const figure = (value: unknown): number => (typeof value === 'number' ? value : 0);
