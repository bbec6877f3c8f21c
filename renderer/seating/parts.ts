import type { FeatureParts } from '../frame/parts';
import { Seating } from './seating';

/** What the frame and a child's profile show of this feature. What is not here does not show yet. */
export const seatingParts: FeatureParts = { screen: Seating };
