import type { FeatureParts } from '../frame/parts';
import { LiveClassroom } from './live-classroom';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const liveParts: FeatureParts = { screen: LiveClassroom };
