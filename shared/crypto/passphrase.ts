/** What a recovery passphrase must be, and how a teacher is told. Read by the screens and by the channel door. */

export const MIN_PASSPHRASE_LENGTH = 15;
export const PASSPHRASE_SHAPE = 'Four words you will remember, with the spaces.';
/** An example of the shape, never of an answer. */
export const PASSPHRASE_EXAMPLE = 'Example: copper window garden blanket';

export function passphraseLongEnough(passphrase: string): boolean {
  return passphrase.trim().length >= MIN_PASSPHRASE_LENGTH;
}
