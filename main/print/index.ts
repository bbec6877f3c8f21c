export { notePrintsAhead, wasClockAhead, watchForPrintsAhead } from './clock-ahead';
export type { Builders, BuiltDocument, DocumentParams } from './document';
export { type DeliveryRequest, type DocumentCopy, PrintEngine, type RenderResult } from './engine';
export {
  type DocumentScope,
  type DocumentWatch,
  documentFreshness,
  later,
  ofClass,
  ofStudents,
  printRecorder,
  signatureOf,
  stampNow,
  storedCounts,
  type WatchedRows,
  watching,
} from './print-log';
export { requirePrintEngine } from './ready-engine';
export { agreedFolders, mayGoTo } from './removable-disk';
export { type Printer, type Run, startRun } from './run';
export {
  askWhereToSaveCsv,
  assertOursToWrite,
  choosePlaceToSave,
  documentFolderDefault,
  placeToSave,
  rememberDocumentFolder,
} from './save-location';
