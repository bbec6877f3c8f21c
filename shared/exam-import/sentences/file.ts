/*
 * Holds the texts about choosing, opening and refusing a results file, and about a file that was
 * closed or overtaken by changes in the gradebook. The refusals say what is wrong, then what to
 * do, and end by saying that nothing was changed. The other program's name comes from
 * `OTHER_PROGRAM`, so a new name needs no edit here.
 */
import { NOTHING_CHANGED, OTHER_PROGRAM, readableInstant } from './words';

/* Texts about a results file as a whole, and about opening one. */

export const DOOR_HINT = `Scores from ${OTHER_PROGRAM} come in from a results file you save there and open here. Nothing is automatic and nothing connects.`;

export const CHOOSE_THE_FILE = `Choose the results file from ${OTHER_PROGRAM}`;

/**
 * The 8 MB is written into the text, so it has to be changed by hand whenever the size limit
 * changes.
 */
export const FILE_TOO_LARGE = `This file is larger than 8 MB, which is more than a results file from ${OTHER_PROGRAM} would be, so Orvane has not opened it. Check that it is the file ${OTHER_PROGRAM} saved for Orvane. ${NOTHING_CHANGED}`;

export const FILE_UNREADABLE = `Orvane could not read that file; another program may have it open. Close it there and open it again here. ${NOTHING_CHANGED}`;

export const FILE_NOT_RESULTS = `This file does not hold exam results: what is inside it is not the kind of file Orvane reads, so it may be another file saved under this name. Choose the results file ${OTHER_PROGRAM} saved for Orvane. ${NOTHING_CHANGED}`;

export const FILE_OTHER_KIND = `This is a different kind of file from the exam results Orvane reads. Choose the results file ${OTHER_PROGRAM} saved for Orvane. ${NOTHING_CHANGED}`;

export const FILE_NEWER_VERSION = `This file was made by a newer version of ${OTHER_PROGRAM} than this Orvane can read. Update Orvane, then open the file again. ${NOTHING_CHANGED}`;

/** `detail` says what is wrong and where in the file. It has no full stop. */
export const fileMalformed = (detail: string) =>
  `This results file cannot be read: ${detail}. Save it again from ${OTHER_PROGRAM} and open the new file; nothing was changed.`;

export const CLOSED_THE_BOX = 'Nothing was opened — you closed the file box.';

export const NOT_OPEN =
  'That results file is no longer open here. Open it again to see what it would bring in.';

/**
 * Differs from `NOT_OPEN`: here the gradebook has moved on since the preview, so what the teacher
 * saw may no longer be what an import would write.
 */
export const NOT_CURRENT =
  'What the gradebook holds changed while this was open, so nothing was written. Open the results file again to see what it would do now.';

/**
 * `madeAt` is a moment and not a plain date. It is shown in this computer's time zone, or
 * unchanged if it cannot be parsed.
 */
export const fileHeader = (fileName: string, madeAt: string) =>
  `From ${fileName}, saved from ${OTHER_PROGRAM} on ${readableInstant(madeAt)}.`;

export const theFileIsYours = (fileName: string) =>
  `The file you opened, ${fileName}, holds students' names and scores in plain text. It is yours: Orvane has not changed it, and you can delete it whenever you like.`;
