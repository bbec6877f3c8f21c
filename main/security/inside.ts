import { resolve, sep } from 'node:path';

/** Whether the child is the parent folder or lies in it. Letter case counts. */
export function isInside(parent: string, child: string): boolean {
  const [outer, inner] = [resolve(parent), resolve(child)];
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}
