import { gradebookPrintData, gradeSummaryData } from '../../gradebook/print-payloads';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const gradebookDocuments = {
  'gradebook-print': ({ sectionId = '', subjectId = '', gradingPeriodId = '' }) =>
    gradebookPrintData(requireDb(), sectionId, subjectId, gradingPeriodId),
  'grade-summary': ({ studentId = '', yearId = '', gradingPeriodId = '' }) =>
    gradeSummaryData(requireDb(), studentId, yearId, gradingPeriodId),
} satisfies Partial<Builders>;
