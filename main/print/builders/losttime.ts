import { lostTimeSummaryData } from '../../losttime/paper';
import { requireDb } from '../../state';
import type { Builders } from '../document';

export const lostTimeDocuments = {
  'lost-time-summary': ({ yearId = '', from = '', to = '', sectionId, grain }) =>
    lostTimeSummaryData(requireDb(), {
      ...{ yearId, from, to, sectionId },
      grain: grain === 'week' ? 'week' : 'month',
    }),
} satisfies Partial<Builders>;
