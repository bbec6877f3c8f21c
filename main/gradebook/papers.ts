import type { Builders } from '../print';
import { requireDb } from '../state';
import { gradebookPrintData, gradeSummaryData } from './pages';

export const gradebookDocuments = {
  'gradebook-print': ({ sectionId = '', subjectId = '', gradingPeriodId = '' }) =>
    gradebookPrintData(requireDb(), sectionId, subjectId, gradingPeriodId),
  'grade-summary': ({ studentId = '', yearId = '', gradingPeriodId = '' }) =>
    gradeSummaryData(requireDb(), studentId, yearId, gradingPeriodId),
} satisfies Partial<Builders>;
