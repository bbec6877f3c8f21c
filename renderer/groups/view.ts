import type { GroupsRosterEntry } from '#shared/groups/replies';

/** What the head of the screen has chosen, as every tab is given it. */
export interface ClassInView {
  yearId: string;
  yearStart: string;
  sectionId: string;
  date: string;
  /** The class on that date. */
  roster: GroupsRosterEntry[];
  /** Another class or day is chosen, whose children are not here yet: a choice among these would be filed for it. */
  behind: boolean;
  /** By the name the class uses, with the last name where two share it. Nothing for a child who is not on the roster. */
  nameOf: (studentId: string) => string | undefined;
}
