import { useRef } from 'react';

/**
 * Returns the rows of a list in the order in which they first appeared, so that new ones come last. If a row moved to
 * another place because the teacher has changed or added something, her next press would hit the wrong row. The list is
 * sorted anew when it is opened again, or when `rows` is undefined because she has chosen other rows.
 */
export function useSteadyOrder<Row extends { id: string }>(rows: readonly Row[] | undefined) {
  const places = useRef(new Map<string, number>()).current;
  if (!rows) places.clear();
  for (const { id } of rows ?? []) if (!places.has(id)) places.set(id, places.size);
  const placeOf = ({ id }: Row) => places.get(id) as number;
  return rows?.toSorted((a, b) => placeOf(a) - placeOf(b));
}
