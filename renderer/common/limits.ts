import type { RendererChannel } from '#shared/ipc/allowlist';
import type { Payload } from '#shared/ipc/contract';
import { PAYLOADS } from '#shared/ipc/payloads/index';
import type { Limits, Rule } from '#shared/ipc/rules/index';
import type { Asked } from './field-check';

/** An object's own fields, or those of a list's items. */
type Inside<T> = NonNullable<T> extends readonly (infer Item)[] ? Item : NonNullable<T>;
type FieldOf<T> = keyof Inside<T> & string;

/** "a note needs some text", as a sentence. */
const inWords = (complaint: string) => `${complaint.charAt(0).toUpperCase()}${complaint.slice(1)}.`;

/**
 * What main will ask of a field, for the form to ask first: spread it into the field that fills it.
 * `inner` is a field of the object or the list that the first one holds.
 */
export function limitsOf<
  C extends RendererChannel,
  F extends FieldOf<Payload<C>>,
  Inner extends FieldOf<Inside<Payload<C>>[F]>,
>(channel: C, field: F, inner?: Inner): Asked & { min?: number; max?: number } {
  const rules = (rule: Rule<unknown> | undefined) => rule?.limits?.fields ?? {};
  const rule = rules(PAYLOADS[channel])[field];
  const { longest, blank, least, most, moment, mayBeLeftOut }: Limits =
    (inner === undefined ? rule : rules(rule)[inner])?.limits ?? {};
  const required = blank ? inWords(blank) : (moment || least !== undefined) && !mayBeLeftOut;
  return {
    ...(required && { required }),
    ...(longest !== undefined && { longest }),
    ...(least !== undefined && { min: least }),
    ...(most !== undefined && Number.isFinite(most) && { max: most }),
  };
}
