/** A child on a page that may not show last names. */
export interface NamedChild {
  goesBy: string;
  /**
   * Tells the child from another one with the same name: "number 7 on the class list". Null if nobody else has that name.
   */
  listPlace: string | null;
}
