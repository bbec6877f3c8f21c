/**
 * The rules for a recovery passphrase, with the texts that tell them to the teacher. The screens use them, and so does the
 * check of every call to the main process.
 */

export const MIN_PASSPHRASE_LENGTH = 15;
export const PASSPHRASE_SHAPE = 'Four words you will remember, with the spaces.';
const EXAMPLE = 'amber violin tulip meadow';
/** Shows what a passphrase looks like. It must never be used as one. */
export const PASSPHRASE_EXAMPLE = `Example: ${EXAMPLE}`;

export function passphraseLongEnough(passphrase: string): boolean {
  return passphrase.trim().length >= MIN_PASSPHRASE_LENGTH;
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '');

/**
 * The example is refused, because everybody can read it under the field. Only a new passphrase is checked: a teacher whose
 * passphrase is the example already can still open her data.
 */
export function isTheExample(passphrase: string): boolean {
  return lettersOf(passphrase) === lettersOf(EXAMPLE);
}
export const EXAMPLE_REFUSED =
  'That is the example under the field, which everybody can read. Choose four words of your own.';
