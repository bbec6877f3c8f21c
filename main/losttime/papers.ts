import type { Builders } from '../print';
import { requireDb } from '../state';
import { lostTimeSummaryData } from './pages';

export const lostTimeDocuments = {
  'lost-time-summary': ({ yearId = '', from = '', to = '', sectionId, grain }) =>
    lostTimeSummaryData(requireDb(), {
      ...{ yearId, from, to, sectionId },
      grain: grain === 'week' ? 'week' : 'month',
    }),
} satisfies Partial<Builders>;
