export { ExamResultsDoor } from './door';
export { ExamImport } from './exam-import';
export { RememberedMatches } from './remembered-matches';
