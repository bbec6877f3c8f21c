/**
 * What a page may send is told in rules. A rule looks at one value and answers why it may not pass, or nothing.
 * It never changes the value. `T` is the type of what passes: handlers and screens take their types from it.
 */
export interface Rule<T> {
  (value: unknown, field: string, siblings: Fields): Complaint;
  readonly lets?: () => T;
  readonly limits?: Limits;
}

/** What a rule tells of itself, so that a form can ask for the same before it sends (`limitsOf`). */
export interface Limits {
  longest?: number;
  /** What it says to a text with nothing in it. */
  blank?: string;
  least?: number;
  most?: number;
  /** A date or a time, for which an empty text will not do. */
  moment?: boolean;
  mayBeLeftOut?: boolean;
  /** The rules of an object's fields; a list has those of its items. */
  fields?: Readonly<Record<string, Rule<unknown>>>;
}

export const telling = <T>(limits: Limits | undefined, rule: Rule<T>): Rule<T> =>
  Object.assign(rule, { limits });

export type Passing<R> = R extends Rule<infer T> ? T : never;
export type Complaint = string | false | undefined;
export type Fields = Readonly<Record<string, unknown>>;

/** In a complaint, `$` stands for the name of the field in quotation marks. */
export const say = (complaint: string, field: string) => complaint.replace('$', () => `"${field}"`);

/** A rule of one plain test. */
export const only =
  <T>(passes: (value: unknown) => boolean, complaint: string): Rule<T> =>
  (value, field) =>
    !passes(value) && say(complaint, field);

type Meet<R> = R extends [Rule<infer A>, ...infer Rest] ? A & Meet<Rest> : unknown;

/** Every rule in turn; the first complaint counts. */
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

/** May be left out. Null is a value, and is tested. */
export const optional = <T>(rule: Rule<T>): Rule<T | undefined> =>
  telling(leftOut(rule), (value, field, siblings) => value !== undefined && rule(value, field, siblings));

/** May be left out, or be null, which clears what is stored. */
export const nullable = <T>(rule: Rule<T>): Rule<T | null | undefined> =>
  telling(leftOut(rule), (value, field, siblings) => isSet(value) && rule(value, field, siblings));

/** Must be there, and may be null. */
export const orNull = <T>(rule: Rule<T>): Rule<T | null> =>
  telling(leftOut(rule), (value, field, siblings) => value !== null && rule(value, field, siblings));

/** Two rules for one field; the fields beside it say which one holds. */
export const either = <A, B>(first: (siblings: Fields) => boolean, a: Rule<A>, b: Rule<B>): Rule<A | B> =>
  telling(leftOut(a), (value, field, siblings) =>
    first(siblings) ? a(value, field, siblings) : b(value, field, siblings),
  );

/** Looked at only when the fields beside it say so. */
export const when = <T>(applies: (siblings: Fields) => boolean, rule: Rule<T>): Rule<T | undefined> =>
  either(applies, rule, () => undefined);

/** For `either` and `when`: another field holds one of these values. */
export const is =
  (field: string, ...values: unknown[]) =>
  (siblings: Fields) =>
    values.includes(siblings[field]);

/** Must be left out, or be null. */
export const absentOrNull = (complaint: string): Rule<null | undefined> =>
  only((value) => !isSet(value), complaint);

/** Must be left out. */
export const absent = (complaint: string): Rule<undefined> => only((value) => value === undefined, complaint);

export const isSet = (value: unknown) => value !== undefined && value !== null;
