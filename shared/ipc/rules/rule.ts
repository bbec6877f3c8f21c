/**
 * A rule checks one value that a page sends. It returns a complaint, or undefined or false if the value passes, and never
 * changes the value. `T` is the type of the values that pass: handlers and screens take their types from it.
 */
export interface Rule<T> {
  (value: unknown, field: string, siblings: Fields): Complaint;
  readonly lets?: () => T;
  readonly limits?: Limits;
}

/** What a rule demands. A form gets these limits from `limitsOf`, to check its fields before it sends them. */
export interface Limits {
  longest?: number;
  /** The complaint about a blank text. */
  blank?: string;
  least?: number;
  most?: number;
  /** True for a date or a time, which may not be an empty text. */
  moment?: boolean;
  mayBeLeftOut?: boolean;
  /** The rules for the fields of an object, or for those of the items of a list. */
  fields?: Readonly<Record<string, Rule<unknown>>>;
}

export const telling = <T>(limits: Limits | undefined, rule: Rule<T>): Rule<T> =>
  Object.assign(rule, { limits });

export type Passing<R> = R extends Rule<infer T> ? T : never;
export type Complaint = string | false | undefined;
export type Fields = Readonly<Record<string, unknown>>;

/** Replaces `$` in a complaint with the name of the field in quotation marks. */
export const say = (complaint: string, field: string) => complaint.replace('$', () => `"${field}"`);

/** Makes a rule from a single test. */
export const only =
  <T>(passes: (value: unknown) => boolean, complaint: string): Rule<T> =>
  (value, field) =>
    !passes(value) && say(complaint, field);

type Meet<R> = R extends [Rule<infer A>, ...infer Rest] ? A & Meet<Rest> : unknown;

/** Checks all rules in turn, and returns the first complaint. */
export function all<const R extends Rule<unknown>[]>(...rules: R): Rule<Meet<R>> {
  const limits: Limits = Object.assign({}, ...rules.map((rule) => rule.limits));
  return telling(limits, (value, field, siblings) => {
    for (const rule of rules) {
      const complaint = rule(value, field, siblings);
      if (complaint) return complaint;
    }
    return undefined;
  });
}

const leftOut = (rule: Rule<unknown>): Limits => ({ ...rule.limits, mayBeLeftOut: true });

/** The field may be absent. Null does not count as absent, and is checked. */
export const optional = <T>(rule: Rule<T>): Rule<T | undefined> =>
  telling(leftOut(rule), (value, field, siblings) => value !== undefined && rule(value, field, siblings));

/** The field may be absent, or null to clear the stored value. */
export const nullable = <T>(rule: Rule<T>): Rule<T | null | undefined> =>
  telling(leftOut(rule), (value, field, siblings) => isSet(value) && rule(value, field, siblings));

/** The field must be present, but may be null. */
export const orNull = <T>(rule: Rule<T>): Rule<T | null> =>
  telling(leftOut(rule), (value, field, siblings) => value !== null && rule(value, field, siblings));

/** Uses rule `a` if `first` is true for the other fields of the object, and rule `b` if not. */
export const either = <A, B>(first: (siblings: Fields) => boolean, a: Rule<A>, b: Rule<B>): Rule<A | B> =>
  telling(leftOut(a), (value, field, siblings) =>
    first(siblings) ? a(value, field, siblings) : b(value, field, siblings),
  );

/** Checks the field only if `applies` is true for the other fields of the object. */
export const when = <T>(applies: (siblings: Fields) => boolean, rule: Rule<T>): Rule<T | undefined> =>
  either(applies, rule, () => undefined);

/** A condition for `either` and `when`: another field has one of these values. */
export const is =
  (field: string, ...values: unknown[]) =>
  (siblings: Fields) =>
    values.includes(siblings[field]);

export const absentOrNull = (complaint: string): Rule<null | undefined> =>
  only((value) => !isSet(value), complaint);

export const absent = (complaint: string): Rule<undefined> => only((value) => value === undefined, complaint);

export const isSet = (value: unknown) => value !== undefined && value !== null;
