/**
 * For a page that may carry no last name: the place on the class list of every child whose name another one has as well.
 * The names are those of the whole list, in its order.
 */
export const listNumbers = (names: readonly (string | undefined)[]): (number | null)[] =>
  names.map((name, place) => (names.indexOf(name) === names.lastIndexOf(name) ? null : place + 1));
