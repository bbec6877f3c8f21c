import type { FeatureParts } from '../frame/parts';
import { Groups } from './groups';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const groupsParts: FeatureParts = { screen: Groups };
