import { type Complaint, type Fields, type Passing, type Rule, say, telling } from './rule';

type Shape = Readonly<Record<string, Rule<unknown>>>;

type CanBeAbsent<S> = { [K in keyof S]: undefined extends Passing<S[K]> ? K : never }[keyof S];

/** The payload behind a shape: a field that its rule lets be absent may be left out. */
type Passed<S> = { [K in Exclude<keyof S, CanBeAbsent<S>>]: Passing<S[K]> } & {
  [K in CanBeAbsent<S>]?: Passing<S[K]>;
};

export const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Exactly these fields, tested in this order, and then what ties them together. */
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

/** What a channel takes. */
export const payload = <const S extends Shape>(shape: S, ...ties: ((payload: Passed<S>) => Complaint)[]) =>
  object('payload must be an object', shape, ...ties);

/** For channels that take nothing. An empty object counts as nothing. */
export const noPayload: Rule<undefined> = (value) =>
  Object.keys(Object(value)).length > 0 && 'expects no payload';

/** An object of any number of entries, such as one for each child. They are tested in the order they stand. */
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
  /** What to say to anything but a list. */
  notAList?: string;
  /** What to say to an empty list; to anything but a list as well, unless `notAList` says it. */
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
