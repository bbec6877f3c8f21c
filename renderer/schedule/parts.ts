import type { FeatureParts } from '../frame/parts';
import { Schedule } from './schedule';

/** What the frame and a child's profile show of this feature. */
export const scheduleParts: FeatureParts = { screen: Schedule };
