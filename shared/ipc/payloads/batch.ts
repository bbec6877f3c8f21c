import { all, is, isBlank, oneOf, savePath } from '../rules';

/** The payload fields of a run that makes one document for each student. */

const onePerStudent = is('output', 'per-student');

export const output = oneOf(['combined', 'per-student'], '$ must be combined or per-student');

/** If each student has a print job of their own, no print dialog opens. So the payload has to name the printer. */
export const delivery = all(
  oneOf(['preview', 'print', 'save'], '$ must be preview, print or save'),
  (value, _field, run) =>
    value === 'print' &&
    onePerStudent(run) &&
    isBlank(run.deviceName) &&
    'a print run needs the printer’s name',
);

export const savedTo = {
  savePath: savePath('delivery'),
  saveDir: all(savePath('delivery'), (folder, _field, run) => {
    if (run.delivery !== 'save') return undefined;
    if (onePerStudent(run)) return folder === undefined && 'saving one file per student needs a folder';
    return folder !== undefined && 'a combined run saves one file, not a folder';
  }),
};
