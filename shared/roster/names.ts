import { lettersOfName } from './name-letters';

/** How a child is named, everywhere in the program. */

export interface StudentName {
  first_name: string;
  last_name: string;
  preferred_name: string | null;
}

/** What the class calls them. */
export const goesBy = (student: StudentName) => student.preferred_name || student.first_name;

/** The name that lists, headings and sentences use: goes-by name and last name. */
export const displayName = (student: StudentName) => `${goesBy(student)} ${student.last_name}`.trim();

export const legalName = (student: StudentName) => `${student.first_name} ${student.last_name}`.trim();

/** Many Chinese and Korean given names: the first letter of such a name is all of it. */
const ONE_CHARACTER = /^\P{Script=Latin}$/u;

/** How another child is named on a printed page: "T.O.". Empty where that would say the whole name. */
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
  /** Their class, where a list holds children of several. */
  section?: string;
}

/**
 * What a list calls each of its children: as the class does, and with the full name where two go by the
 * same one: "Jonah Weiss", "Ify (Ifeoma Eze)", "Emma Nguyen (2)".
 */
export const toldApart = (children: readonly ListedChild[]): string[] =>
  longerForNamesakes(children, ({ goesBy, fullName }) => `${goesBy} (${fullName})`);

/**
 * The same for what the class can see: "Ify Eze". The first name of a child who goes by another one is nobody else's
 * business.
 */
export const toldApartInClass = (children: readonly ListedChild[]): string[] =>
  longerForNamesakes(children, ({ goesBy, fullName }) =>
    [goesBy, ...fullName.split(' ').slice(1).slice(-1)].join(' '),
  );

/** What a list with last names calls each of its children, by their ids: "Jonah Weiss", "Emma Nguyen (2)". */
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

/** What a class on paper has beside the name it uses, by their ids: "Ifeoma Eze", "Emma Nguyen (2)". */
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
  // Whoever calls Jose calls José as well.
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
 * Two who share even the full name: of one class they get a number each, by their ids, as every list of that class has
 * them; of two classes they have its name: "Emma Nguyen (2, Room 12)", "Emma Nguyen (Room 14)".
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
