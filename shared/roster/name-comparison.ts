import { plainLetters } from '../text/letters';
import { JOINT, JOINTS } from './name-letters';
import type { StudentName } from './names';

/** How a name that somebody typed is looked for among those on file: "mary kate oneill" is Mary-Kate O’Neill. */

const literally = (letters: string) => letters.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

const piecesOf = (name: string) => plainLetters(name).split(JOINTS).filter(Boolean);

/** What a first or a last name looks like in a text of plain letters, as a part of a pattern. */
export const asTyped = (name: string) => piecesOf(name).map(literally).join(`${JOINT}*`);

/**
 * Tells of each child whether what was typed is a part of their name, as the school or as the class has it; or whether it
 * begins one of them: "mia" is also in Damian.
 */
export function isNamed(typed: string, isBeginning = false): (student: StudentName) => boolean {
  const pieces = piecesOf(typed);
  if (pieces.length === 0) return () => false;
  const within = pieces.map(literally);
  // Over a hyphen that was not typed only from the beginning of a name: "eli" is not in Brontë-Lindqvist.
  const across = pieces.map((piece) => Array.from(piece, literally).join('-?'));
  const begins = `(?<![^|\\-])${across.join('[|\\-]?')}`;
  const pattern = new RegExp(isBeginning ? begins : `${within.join('[|\\-]?')}|${begins}`);
  return ({ first_name, last_name, preferred_name }) => {
    const names = `${first_name}|${last_name}||${preferred_name ?? ''}|${last_name}`;
    return pattern.test(plainLetters(names).replace(JOINTS, '-'));
  };
}
