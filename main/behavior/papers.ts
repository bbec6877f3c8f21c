import type { Builders } from '../print';
import { requireDb } from '../state';
import { behaviorSummaryData, incidentReportData } from './pages';

export const behaviorDocuments = {
  'incident-report': ({ entryId = '' }) => incidentReportData(requireDb(), entryId),
  'behavior-summary': ({ studentId = '', yearId = '', from, to }) =>
    behaviorSummaryData(requireDb(), studentId, yearId, from && to ? { from, to } : undefined),
} satisfies Partial<Builders>;
