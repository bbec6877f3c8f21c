import { useEffect, useState } from 'react';

/** What was typed into forms that were left half way, until the program closes. */
const leftHalfWay = new Map<string, object>();

/**
 * What is typed into a form. `field` gives a control its id, its value and its way to change it. With `about`, the id of
 * what it belongs to, the draft outlives the screen, as long as the form would start with the same: she looks something
 * up and goes on writing. `forget` ends that.
 */
export function useDraft<Draft extends object>(form: string, start: Draft, about?: string) {
  const [place] = useState(() => about && JSON.stringify([form, about, start]));
  const [first] = useState(() => (place && (leftHalfWay.get(place) as Draft | undefined)) || start);
  const [draft, setDraft] = useState(first);
  useEffect(() => {
    if (place && draft !== first) leftHalfWay.set(place, draft);
  }, [place, first, draft]);
  const change = (changes: Partial<Draft>) => setDraft((now) => ({ ...now, ...changes }));
  const field = <Name extends keyof Draft & string>(name: Name) => ({
    id: `${form}-${name}`,
    value: draft[name],
    onChange: (value: Draft[Name]) => setDraft((now) => ({ ...now, [name]: value })),
  });
  const forget = () => void (place && leftHalfWay.delete(place));
  return { draft, field, change, forget };
}

/** The optional fields of a request: trimmed, and left out where nothing was typed. */
export function whereTyped<Name extends string>(texts: Record<Name, string>): Partial<Record<Name, string>> {
  const trimmed = Object.entries<string>(texts).map(([name, text]) => [name, text.trim()]);
  return Object.fromEntries(trimmed.filter(([, text]) => text));
}
