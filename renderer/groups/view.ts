import type { GroupsRosterEntry } from '#shared/groups/replies';

/** The class and the date that are chosen at the top of the screen. All tabs get them. */
export interface ClassInView {
  yearId: string;
  yearStart: string;
  sectionId: string;
  date: string;
  /** The children of the class on `date`. */
  roster: GroupsRosterEntry[];
  /**
   * True while the children of a newly chosen class or date are loading. `roster` still has the old ones, and a choice among
   * them would be saved for the new class or date.
   */
  behind: boolean;
  /**
   * Returns the name that the class uses, with the last name if two children share it. Undefined if the child is not in
   * `roster`.
   */
  nameOf: (studentId: string) => string | undefined;
}
