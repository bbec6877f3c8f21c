import { lettersOfName } from './name-letters';

/** How a child is named, everywhere in the program. */

export interface StudentName {
  first_name: string;
  last_name: string;
  preferred_name: string | null;
}

/** The name that the class uses. */
export const goesBy = (student: StudentName) => student.preferred_name || student.first_name;

/** The name that lists, headings and sentences use: goes-by name and last name. */
export const displayName = (student: StudentName) => `${goesBy(student)} ${student.last_name}`.trim();

export const legalName = (student: StudentName) => `${student.first_name} ${student.last_name}`.trim();

/** Many Chinese and Korean first names are a single character, so the initial would be the whole name. */
const ONE_CHARACTER = /^\P{Script=Latin}$/u;

/** The initials that stand for another child on a printed page: "T.O.". A first name of a single character is left out. */
export const initials = (student: StudentName) =>
  [goesBy(student), student.last_name]
    .map((name) => name.trim().normalize('NFC'))
    .filter((name, index) => index > 0 || !ONE_CHARACTER.test(name))
    .map((name) => [...name][0])
    .filter((letter) => letter !== undefined)
    .map((letter) => `${letter.toUpperCase()}.`)
    .join('');

export interface ListedChild {
  id: string;
  goesBy: string;
  fullName: string;
  /** The name of the child's class, if the list has children of several classes. */
  section?: string;
}

/**
 * Returns the names for a list of children, in its order. Each is the name that the class uses, or a longer one if two
 * children go by the same name: "Jonah Weiss", "Ify (Ifeoma Eze)", "Emma Nguyen (2)".
 */
export const toldApart = (children: readonly ListedChild[]): string[] =>
  longerForNamesakes(children, ({ goesBy, fullName }) => `${goesBy} (${fullName})`);

/**
 * Like `toldApart`, for a screen or paper that the class can see: "Ify Eze". If a child goes by another name, the legal
 * first name is left out: it is nobody else's business.
 */
export const toldApartInClass = (children: readonly ListedChild[]): string[] =>
  longerForNamesakes(children, ({ goesBy, fullName }) =>
    [goesBy, ...fullName.split(' ').slice(1).slice(-1)].join(' '),
  );

/** Returns the names for a list that shows last names, by child id: "Jonah Weiss", "Emma Nguyen (2)". */
export function displayNames(
  children: readonly (StudentName & Pick<ListedChild, 'id' | 'section'>)[],
): Map<string, string> {
  const names = toldApart(
    children.map((child) => ({
      ...{ id: child.id, section: child.section },
      ...{ goesBy: displayName(child), fullName: legalName(child) },
    })),
  );
  return new Map(children.map(({ id }, index) => [id, names[index] ?? '']));
}

/**
 * Returns a function that gives the legal name for a child's id: "Ifeoma Eze", "Emma Nguyen (2)". Papers about a class show
 * it next to the name that the class uses.
 */
export function legalNames(
  children: readonly (StudentName & Pick<ListedChild, 'id' | 'section'>)[],
): (id: string) => string {
  const names = numbered(children, children.map(legalName));
  const nameOf = new Map(children.map(({ id }, index) => [id, names[index]]));
  return (id) => nameOf.get(id) ?? '';
}

function longerForNamesakes(
  children: readonly ListedChild[],
  withOtherFirstName: (child: ListedChild) => string,
): string[] {
  // Jose and José count as the same name: when the teacher calls one, both children feel called.
  const letters = children.map(({ goesBy }) => lettersOfName(goesBy));
  const count = new Map<string, number>();
  for (const name of letters) count.set(name, (count.get(name) ?? 0) + 1);
  const names = children.map((child, index) => {
    const { goesBy, fullName } = child;
    if (count.get(letters[index] ?? '') === 1) return goesBy;
    return `${fullName} `.startsWith(`${goesBy} `) ? fullName : withOtherFirstName(child);
  });
  return numbered(children, names);
}

/**
 * Tells apart two children with the same full name. If they are in the same class, each gets a number. The numbers follow
 * the ids, so that every list of that class has the same ones. If they are in different classes, the name of the class is
 * added: "Emma Nguyen (2, Room 12)", "Emma Nguyen (Room 14)".
 */
function numbered(
  children: readonly Pick<ListedChild, 'id' | 'section'>[],
  names: readonly string[],
): string[] {
  const called = new Map<string, Map<string, string | undefined>>();
  for (const [index, { id, section }] of children.entries()) {
    const name = names[index] ?? '';
    called.set(name, (called.get(name) ?? new Map()).set(id, section));
  }
  return children.map(({ id, section }, index) => {
    const name = names[index] ?? '';
    const all = [...(called.get(name) ?? [])];
    const classmates = all.filter(([, theirs]) => theirs === section).map(([each]) => each);
    const marks = [
      ...(classmates.length > 1 ? [classmates.sort().indexOf(id) + 1] : []),
      ...(section && classmates.length < all.length ? [section] : []),
    ];
    return marks.length > 0 ? `${name} (${marks.join(', ')})` : name;
  });
}
