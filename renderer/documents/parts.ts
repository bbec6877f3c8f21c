import type { FeatureParts } from '../frame/parts';
import { Documents } from './documents';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const documentsParts: FeatureParts = { screen: Documents };
