import { useRef } from 'react';
import type { Loaded } from '../common/load';

/** The answer, or the one before it while the new one is on its way, so that the screen does not jump. */
export function useSteady<T>({ data, loading }: Loaded<T>): T | undefined {
  const last = useRef<T | undefined>(undefined);
  if (data !== undefined || !loading) last.current = data;
  return last.current;
}
