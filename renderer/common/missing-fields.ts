import { joinWithAnd } from '#shared/text/sentence';

/** Why a form cannot be sent yet, and the id of the field that needs attention. */
export interface FormRefusal {
  sentence: string;
  focus?: string;
}

export interface Need {
  missing: boolean;
  /** How the sentence names the field, such as "a name". */
  words: string;
  /** The id of the field. */
  field: string;
}

/** Returns a sentence such as "This year still needs a name and the last day.", and the first of these fields as `focus`. */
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
