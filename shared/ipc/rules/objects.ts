import { type Complaint, type Fields, type Passing, type Rule, say, telling } from './rule';

type Shape = Readonly<Record<string, Rule<unknown>>>;

type CanBeAbsent<S> = { [K in keyof S]: undefined extends Passing<S[K]> ? K : never }[keyof S];

/** The type of the objects that pass. A field is optional if its rule accepts undefined. */
type Passed<S> = { [K in Exclude<keyof S, CanBeAbsent<S>>]: Passing<S[K]> } & {
  [K in CanBeAbsent<S>]?: Passing<S[K]>;
};

export const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Accepts an object with these fields and no others. Checks the fields in this order, and then `ties`, which are rules about
 * several fields together.
 */
export function object<const S extends Shape>(
  notAnObject: string,
  shape: S,
  ...ties: ((value: Passed<S>) => Complaint)[]
): Rule<Passed<S>> {
  const rules = Object.entries(shape);
  const names = new Set(Object.keys(shape));
  return telling({ fields: shape }, (value, field) => {
    if (!isObject(value)) return say(notAnObject, field);
    const unexpected = Object.keys(value).filter((name) => !names.has(name));
    if (unexpected.length > 0) return `unexpected field(s): ${unexpected.join(', ')}`;
    for (const [name, rule] of rules) {
      const complaint = rule(value[name], name, value);
      if (complaint) return complaint;
    }
    for (const tie of ties) {
      const complaint = tie(value as Passed<S>);
      if (complaint) return complaint;
    }
    return undefined;
  });
}

/** The rule for the payload of a channel. */
export const payload = <const S extends Shape>(shape: S, ...ties: ((payload: Passed<S>) => Complaint)[]) =>
  object('payload must be an object', shape, ...ties);

/** For channels without a payload. An empty object passes as well. */
export const noPayload: Rule<undefined> = (value) =>
  Object.keys(Object(value)).length > 0 && 'expects no payload';

/** Accepts an object with any number of entries, such as one for each child. Checks them in their order. */
export const entries =
  <N extends string, T>(name: Rule<N>, entry: Rule<T>): Rule<{ [K in N]?: T }> =>
  (value, field) => {
    if (!isObject(value)) return `"${field}" must be an object`;
    for (const [key, one] of Object.entries(value)) {
      const complaint = name(key, key, value) || entry(one, key, value);
      if (complaint) return complaint;
    }
    return undefined;
  };

interface ListBounds {
  /** The complaint about a value that is not a list. */
  notAList?: string;
  /**
   * The complaint about an empty list. If absent, a list may be empty. Without `notAList`, this is also the complaint about
   * a value that is not a list.
   */
  empty?: string;
  most?: number;
  tooMany?: string;
}

export function list<T>(
  item: Rule<T>,
  {
    empty,
    notAList = empty ?? '$ must be an array',
    most = Number.POSITIVE_INFINITY,
    tooMany = '$ is too long',
  }: ListBounds = {},
): Rule<T[]> {
  return telling({ fields: item.limits?.fields }, (value, field, siblings) => {
    if (!Array.isArray(value)) return say(notAList, field);
    if (value.length === 0) return empty && say(empty, field);
    if (value.length > most) return say(tooMany, field);
    for (const one of value) {
      const complaint = item(one, field, siblings);
      if (complaint) return complaint;
    }
    return undefined;
  });
}
