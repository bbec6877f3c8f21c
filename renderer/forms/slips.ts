import type { Completion } from '#shared/forms/replies';

/** Returns why there are no reminder slips to make, or null. */
export function noSlipsReason({ applicable, outstanding }: Completion): string | null {
  if (applicable === 0) return 'This form applies to nobody yet, so there are no slips to make.';
  return outstanding === 0 ? 'Everyone has returned this one — there is nobody left to chase.' : null;
}
