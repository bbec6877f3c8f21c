export { studentAcademics } from './academics';
export { missingWork } from './compute';
export { GradebookError } from './error';
export { correctedCopyLine, getIssuance, latestIssuance } from './issuance';
export {
  type AssignmentScore,
  createAssignment,
  ensureSubjectConfig,
  getAssignment,
  readScale,
  readSubjectConfig,
  scoredAssignmentsForClass,
  setScores,
  updateAssignment,
} from './store';
