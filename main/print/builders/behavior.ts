import { behaviorSummaryData, incidentReportData } from '../../behavior/print-payloads';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const behaviorDocuments = {
  'incident-report': ({ entryId = '' }) => incidentReportData(requireDb(), entryId),
  'behavior-summary': ({ studentId = '', yearId = '', from, to }) =>
    behaviorSummaryData(requireDb(), studentId, yearId, from && to ? { from, to } : undefined),
} satisfies Partial<Builders>;
