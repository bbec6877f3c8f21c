import { joinWithAnd } from '#shared/text/sentence';

/** Why a form cannot be sent yet, and the id of the field that needs attention. */
export interface FormRefusal {
  sentence: string;
  focus?: string;
}

export interface Need {
  missing: boolean;
  /** The field as it is named in the sentence: "a name". */
  words: string;
  /** The id of its field. */
  field: string;
}

/** "This year still needs a name and the last day.", with the first of the missing fields to go to. */
export function stillNeeds(what: string, needs: Need[]): FormRefusal | null {
  const missing = needs.filter((need) => need.missing);
  const [first] = missing;
  return first
    ? {
        sentence: `${what} still needs ${joinWithAnd(missing.map(({ words }) => words))}.`,
        focus: first.field,
      }
    : null;
}
