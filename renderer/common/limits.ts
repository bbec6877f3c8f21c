import type { RendererChannel } from '#shared/ipc/allowlist';
import type { Payload } from '#shared/ipc/contract';
import { PAYLOADS } from '#shared/ipc/payloads/index';
import type { Limits, Rule } from '#shared/ipc/rules/index';
import type { Asked } from './field-check';

/** The type of an object or, for a list, of its items. */
type Inside<T> = NonNullable<T> extends readonly (infer Item)[] ? Item : NonNullable<T>;
type FieldOf<T> = keyof Inside<T> & string;

/** Turns "a note needs some text" into "A note needs some text." */
const inWords = (complaint: string) => `${complaint.charAt(0).toUpperCase()}${complaint.slice(1)}.`;

/**
 * Returns what main will check for this field of the payload. Spread it into the form's field, so that the form checks it
 * first. If `field` is an object or a list of objects, `inner` is a field inside it.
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
