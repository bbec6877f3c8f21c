import type { InsightsReplies } from '#shared/insights/replies';
import type { Handlers } from '#shared/ipc/contract';
import { requireDb } from '../state';
import { insightsForStudent, runDigest, weeklyReviewFor } from './digest';
import { dismissInsight, restoreInsight, snoozeInsight } from './ledger';

export const insightsChannels = {
  'insights:digest': (request) => runDigest(requireDb(), request),
  'insights:weekly': (request) => weeklyReviewFor(requireDb(), request),
  'insights:for-student': (request) => insightsForStudent(requireDb(), request),
  'insights:dismiss': ({ occurrenceKey, reason }) => {
    dismissInsight(requireDb(), occurrenceKey, reason);
    return { ok: true };
  },
  'insights:snooze': ({ occurrenceKey, asOf }) => ({
    until: snoozeInsight(requireDb(), occurrenceKey, asOf),
  }),
  'insights:restore': ({ occurrenceKey }) => {
    restoreInsight(requireDb(), occurrenceKey);
    return { ok: true };
  },
} satisfies Handlers<keyof InsightsReplies>;
