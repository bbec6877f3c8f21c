/**
 * Checks the fields of a form before it is sent. `Field` writes what a field needs (`Asked`) into attributes of its control.
 * The check reads them there, since only the control knows whether a date or time is incomplete.
 */

export interface Asked {
  /**
   * The field must not stay empty. A text is the message for that. With `true`, the message depends on the kind of control.
   */
  required?: boolean | string;
  /** The most characters that the field may hold. */
  longest?: number;
  /** The id of the field whose date or time has to come before this one. */
  after?: string;
  /** As `after`, but both may be the same. */
  notBefore?: string;
  /** The message of a field that checks its own text, such as an amount of money. Null if nothing is wrong. */
  fault?: string | null;
}

/** Turns the needs of a field into attributes of its control. */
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

/** The first date that a field accepts. Before it, the year is still being typed, such as 0020 on the way to 2026. */
export const FIRST_DATE = '1900-01-01';

/** Returns the messages from `look` by the id of their field, in the order of the form. */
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

export const HALF_TIME = 'That time is not complete. It needs the hour, the minutes, and AM or PM.';

/** Returns what is wrong with the typed value. An empty field has no fault here, even if it is required. */
export function typedFault(control: Control): string | undefined {
  const { type, value, dataset, validity } = control;
  if (dataset.fault) return dataset.fault;
  if (type === 'date' && (validity.badInput || (value && value < FIRST_DATE)))
    return 'That is not a whole date. It needs a month, a day that this month has, and a year of four digits.';
  if (type === 'time' && validity.badInput) return HALF_TIME;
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
