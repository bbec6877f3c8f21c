/** A child on a page that may hold no last name. */
export interface NamedChild {
  goesBy: string;
  /** Which of two with that name: "number 7 on the class list". Null where there is only one. */
  listPlace: string | null;
}
