import type { FeatureParts } from '../frame/parts';
import { Insights } from './insights';
import { InsightsStrip } from './insights-strip';

/** What the frame and a child's profile show of this feature. */
export const insightsParts: FeatureParts = { screen: Insights, profileStrip: InsightsStrip };
