export { incompleteReason } from './batch';
export { freeFileName, inFileName } from './batch-plan';
export { runForScreen } from './class-set';
export {
  attendanceCounts,
  behaviorCounts,
  openFollowUps,
  type StudentIdentityRow,
  studentRow,
} from './student-facts';
export { namesOf, type StudentDocumentScope, subjectStandings } from './student-papers';
