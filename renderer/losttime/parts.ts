import type { FeatureParts } from '../frame/parts';
import { LostTime } from './lost-time';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const lostTimeParts: FeatureParts = { screen: LostTime };
