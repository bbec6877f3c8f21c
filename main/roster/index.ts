export { aliasSetFor, aliasSetsFor, resolveCanonical, rowsByChild } from './aliases';
export {
  classListOn,
  classRoll,
  type ListedStudent,
  listNumbersOn,
  listPlacesInYear,
  listStudents,
} from './class-list';
export { studentSections } from './enrollment';
export { healthFlagsOf } from './health';
export { correctSection } from './homeroom';
export {
  displayNamesInYear,
  goesByNames,
  legalNamesInYear,
  namesInClass,
  namesInYear,
  studentNames,
  withSections,
} from './names';
export { exportableNotes } from './notes';
export { studentPhotos } from './photos';
export { getStudent, studentRecords } from './records';
export { STILL_HERE } from './removal';
export { CHILDREN } from './watch';
