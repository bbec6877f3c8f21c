export { studentAcademics } from './academics';
export { subjectsOfPeriod } from './classes-of-student';
export { missingWork } from './compute';
export { correctedCopyLine, getIssuance, latestIssuance } from './issuance';
export {
  type AssignmentScore,
  createAssignment,
  ensureSubjectConfig,
  findSetup,
  followGradeLevel,
  getAssignment,
  readScale,
  readSubjectConfig,
  scoredAssignmentsForClass,
  setScores,
  updateAssignment,
} from './store';
