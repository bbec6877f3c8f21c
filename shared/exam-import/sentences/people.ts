import { WHERE_REMEMBERED } from './remembered';

/* Texts about one class of the file and its students. Their names have no quotation marks. */

export const NO_YEAR_IN_PROGRESS =
  'There is no school year in progress, so there is nowhere to put these results. Add one on the Year & classes screen first.';

export const tiedToRemovedClass = (fileClass: string, className: string) =>
  `${fileClass} is tied to ${className}, which you removed. Bring ${className} back on the Year & classes screen to bring in its results; nothing is written until then.`;

export const classNotThisYear = (fileClass: string) =>
  `The class you chose for ${fileClass} is not in this school year any more. Choose again.`;

export const nothingForClassYet = (fileClass: string) =>
  `There is nothing to bring in for ${fileClass} yet: nobody has a finished, marked result.`;

/** Replaces the name if the child's record no longer exists. */
export const NO_LONGER_ON_ANY_ROSTER = 'a child no longer on any roster';

export const notInClass = (child: string, className: string, fileName: string) =>
  `${child} is not in ${className} in your gradebook. Choose one of the children in ${className}, or leave ${fileName} out.`;

/** `other` is the student who is already matched with this child. Null if this file does not have that student. */
export function alreadyMatched(child: string, other: string | null, fileName: string): string {
  const opening =
    other === null
      ? `${child} is already matched to another student of this class, from an earlier file.`
      : `${child} is already ${other} in this class.`;
  return `${opening} Choose someone else for ${fileName}, or leave them out; if that earlier match is wrong, retire it under ${WHERE_REMEMBERED}.`;
}

export const chosenTwice = (child: string, names: readonly string[]) =>
  `${child} is chosen for ${names.join(' and ')}. One child can be only one of them — change one, or leave one out.`;

export const sharedAfterMerge = (child: string, names: readonly string[]) =>
  `${names.join(' and ')} in the file are both ${child} in your gradebook, because two records for ${child} were merged, so nothing is written for either. Retire the wrong match under ${WHERE_REMEMBERED}, and the next file can write again.`;

export const noLongerInClass = (fileName: string, child: string, className: string) =>
  `${fileName} is ${child}, who is no longer in ${className} in your gradebook, so nothing is written for them.`;
