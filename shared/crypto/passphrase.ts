/** What a recovery passphrase must be, and how a teacher is told. Read by the screens and by the channel door. */

export const MIN_PASSPHRASE_LENGTH = 15;
export const PASSPHRASE_SHAPE = 'Four words you will remember, with the spaces.';
const EXAMPLE = 'amber violin tulip meadow';
/** An example of the shape, never of an answer. */
export const PASSPHRASE_EXAMPLE = `Example: ${EXAMPLE}`;

export function passphraseLongEnough(passphrase: string): boolean {
  return passphrase.trim().length >= MIN_PASSPHRASE_LENGTH;
}

const lettersOf = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '');

/** Everybody can read it under the field. It is refused for a new passphrase alone: whoever has it already gets in. */
export function isTheExample(passphrase: string): boolean {
  return lettersOf(passphrase) === lettersOf(EXAMPLE);
}
export const EXAMPLE_REFUSED =
  'That is the example under the field, which everybody can read. Choose four words of your own.';
