/** Shown instead of the name if a file's container is missing or damaged. */
export const UNREADABLE = '(unreadable)';

export const FILE_LOST =
  'This file is missing or damaged on this computer, so it cannot be shown. A backup may still hold it.';

export const notRead = (name: string) =>
  `“${name}” could not be read. Check that it is still there and that you may open it, then try again.`;

const countOf = (files: number) => `${files} ${files === 1 ? 'file' : 'files'}`;

export const attached = (files: number) => `Attached ${countOf(files)}.`;

/**
 * Says which of several files was refused, and what happened to the others. Empty if there was only one file. `refused` is
 * the index of the refused file.
 */
export function stoppedAt(names: readonly string[], refused: number): string {
  if (names.length < 2) return '';
  const after = names.length - refused - 1;
  const before =
    refused > 0 ? ` The ${countOf(refused)} before it ${refused === 1 ? 'is' : 'are'} filed.` : '';
  const rest = after > 0 ? ` The ${countOf(after)} after it ${after === 1 ? 'is' : 'are'} not.` : '';
  return ` That was “${names[refused]}”.${before}${rest}`;
}
