import { useState } from 'react';

/** What is typed into a form. `field` gives a control its id, its value and its way to change it. */
export function useDraft<Draft extends object>(form: string, start: Draft) {
  const [draft, setDraft] = useState(start);
  const change = (changes: Partial<Draft>) => setDraft((now) => ({ ...now, ...changes }));
  const field = <Name extends keyof Draft & string>(name: Name) => ({
    id: `${form}-${name}`,
    value: draft[name],
    onChange: (value: Draft[Name]) => setDraft((now) => ({ ...now, [name]: value })),
  });
  return { draft, field, change };
}

/** The optional fields of a request: trimmed, and left out where nothing was typed. */
export function whereTyped<Name extends string>(texts: Record<Name, string>): Partial<Record<Name, string>> {
  const trimmed = Object.entries<string>(texts).map(([name, text]) => [name, text.trim()]);
  return Object.fromEntries(trimmed.filter(([, text]) => text));
}
