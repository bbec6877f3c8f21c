/**
 * What is looked at before a form is sent. Each field says what it asks (`Asked`); `Field` writes that on
 * its control, and here it is read from there, since only the control knows what is half typed.
 */

export interface Asked {
  /** It cannot stay empty. The sentence says so in the words of this field; there is one for every kind. */
  required?: boolean | string;
  /** How many characters are kept. */
  longest?: number;
  /** The id of the field whose date or time has to come before this one. */
  after?: string;
  /** As `after`, when both may be the same. */
  notBefore?: string;
  /** What a field that reads its own text, such as money, finds wrong with it. */
  fault?: string | null;
}

/** As attributes of the control. */
export const asAttributes = ({ required, longest, after, notBefore, fault }: Asked) => ({
  required: Boolean(required) || undefined,
  'data-empty': typeof required === 'string' ? required : undefined,
  'data-longest': longest,
  'data-after': after,
  'data-not-before': notBefore,
  'data-fault': fault ?? undefined,
});

export type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;
export type Faults = ReadonlyMap<string, string>;

/** A date before this one has a year that is still being typed. */
export const FIRST_DATE = '1900-01-01';

/** By the id of its field, in the order they stand. */
export function faultsIn(form: HTMLFormElement, look: (control: Control) => string | undefined): Faults {
  const controls = [...form.querySelectorAll<Control>(':is(input, select, textarea)[id]:enabled')];
  const found = controls
    .filter((control) => control.checkVisibility() && !control.matches(':is(input, textarea):read-only'))
    .map((control) => [control.id, look(control)] as const);
  return new Map(found.filter((one): one is [string, string] => one[1] !== undefined));
}

export const faultOf = (control: Control) => typedFault(control) ?? emptyFault(control);

const EMPTY: Record<string, string> = {
  date: 'Choose a date.',
  time: 'Type a time.',
  'select-one': 'Choose one of these.',
};

function emptyFault({ required, value, type, dataset }: Control): string | undefined {
  if (!required || value.trim() !== '') return undefined;
  return dataset.empty ?? EMPTY[type] ?? 'This cannot stay empty.';
}

/** What is wrong with something that was typed. An empty field has nothing wrong yet. */
export function typedFault(control: Control): string | undefined {
  const { type, value, dataset, validity } = control;
  if (dataset.fault) return dataset.fault;
  if (type === 'date' && (validity.badInput || (value && value < FIRST_DATE)))
    return 'That is not a whole date. It needs a month, a day that this month has, and a year of four digits.';
  if (type === 'time' && validity.badInput)
    return 'That time is not complete. It needs the hour, the minutes, and AM or PM.';
  const tooMany = value.length - Number(dataset.longest ?? Number.POSITIVE_INFINITY);
  if (tooMany > 0)
    return `This is ${tooMany} ${tooMany === 1 ? 'character' : 'characters'} too long. There is room for ${dataset.longest}.`;
  return value === '' ? undefined : orderFault(control);
}

function orderFault(control: Control): string | undefined {
  const { after, notBefore } = control.dataset;
  const other = document.getElementById(after ?? notBefore ?? '') as Control | null;
  if (!other?.value) return undefined;
  if (after && control.value <= other.value)
    return `“${labelOf(control)}” has to be later than “${labelOf(other)}”.`;
  if (notBefore && control.value < other.value)
    return `“${labelOf(control)}” cannot be before “${labelOf(other)}”.`;
  return undefined;
}

const labelOf = ({ labels }: Control) => labels?.[0]?.textContent ?? '';
