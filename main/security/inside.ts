import { resolve, sep } from 'node:path';

/** Whether `child` is the parent folder itself or anything inside it. Case-sensitive. */
export function isInside(parent: string, child: string): boolean {
  const [outer, inner] = [resolve(parent), resolve(child)];
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}
